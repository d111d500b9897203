#include "host/host_image.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "imaging/sample_kernels.h"
#include "platform/record_text.h"

namespace {

constexpr std::size_t largestBlock = 1'000'000;

ImageMode imageModeOf(const RowFormat& format) {
  const bool isDeep = format.sampleBits == 16;
  switch (format.color) {
    case PixelColor::lineArt:
      return ImageMode::bitmap;
    case PixelColor::grey:
      return isDeep ? ImageMode::grey16 : ImageMode::grey;
    case PixelColor::lab:
      return isDeep ? ImageMode::lab48 : ImageMode::lab;
    case PixelColor::cmyk:
      return isDeep ? ImageMode::cmyk64 : ImageMode::cmyk;
    default:
      return isDeep ? ImageMode::rgb48 : ImageMode::rgb;
  }
}

Fixed fixedResolution(double resolution) {
  return Fixed(std::min(resolution, 32767.0) * 65536 + 0.5);
}

}  // namespace

HostImage::HostImage(const RowFormat& format, bool interleaves)
    : format_(format),
      interleaves_(interleaves &&
                   (format.channels() == 3 || (format.channels() == 4 && format.sampleBits == 8))) {}

std::size_t HostImage::rowBytes() const {
  return std::size_t(format_.color == PixelColor::lineArt ? (format_.width + 7) / 8 : format_.rowBytes());
}

int HostImage::blockRows() const {
  return std::max(1, int(largestBlock / std::size_t(format_.rowBytes())));
}

void HostImage::prepareHostImageRecord(AcquireRecord& record, const std::string& name) const {
  const int planes = format_.channels(), sampleBytes = format_.sampleBits / 8;
  record.imageMode = imageModeOf(format_);
  record.imageSize.h = std::int16_t(format_.width);
  record.imageSize.v = std::int16_t(format_.height);
  record.depth = std::int16_t(format_.color == PixelColor::lineArt ? 1 : format_.sampleBits);
  record.planes = std::int16_t(planes);
  record.imageHRes = fixedResolution(format_.xResolution);
  record.imageVRes = fixedResolution(format_.yResolution);
  record.loPlane = 0;
  record.hiPlane = std::int16_t(planes - 1);
  record.colBytes = std::int16_t(sampleBytes * (interleaves_ ? planes : 1));
  record.rowBytes = std::int32_t(rowBytes());
  record.planeBytes = interleaves_ ? sampleBytes
                      : planes > 1 ? record.rowBytes / planes
                                   : record.rowBytes * format_.height;
  presentBlock(record, {}, 0);
  cStringToPascal(name, {reinterpret_cast<char*>(record.filename), sizeof record.filename});
  record.vRefNum = 0;
  if (record.canFinalize) record.wantFinalize = 1;
}

template <class Sample>
void HostImage::convertRow(std::span<Sample> row, std::span<std::byte> target) const {
  if (format_.color == PixelColor::lineArt) {
    // A set bit is black.
    for (std::size_t x = 0; x < row.size(); ++x) target[x / 8] |= std::byte(row[x] == 0 ? 0x80 >> x % 8 : 0);
    return;
  }
  // The host's inks are 0 where there is full colour.
  if (format_.color == PixelColor::cmyk) std::ranges::transform(row, row.begin(), std::bit_not<Sample>());
  if (interleaves_) {
    interleavePlanarRow<Sample>(row, format_.channels(),
                                {reinterpret_cast<Sample*>(target.data()), row.size()});
  } else {
    std::memcpy(target.data(), row.data(), row.size_bytes());
  }
}

std::vector<std::byte> HostImage::readBlock(RowSource& rows) const {
  return withSampleType(format_, [&]<class Sample>(Sample) {
    Image<Sample> band(std::min(blockRows(), rows.rowsLeft()), format_.width, format_.channels());
    rows.read(band.view());
    std::vector<std::byte> block(rowBytes() * std::size_t(band.rows()));
    for (int y = 0; y < band.rows(); ++y) {
      convertRow(band.view().row(y), std::span(block).subspan(rowBytes() * std::size_t(y), rowBytes()));
    }
    return block;
  });
}

void HostImage::presentBlock(AcquireRecord& record, std::span<std::byte> block, int firstRow) const {
  record.data = block.empty() ? nullptr : block.data();
  record.theRect.left = 0;
  record.theRect.right = std::int16_t(format_.width);
  record.theRect.top = std::int16_t(firstRow);
  record.theRect.bottom = std::int16_t(firstRow + int(block.size() / rowBytes()));
}
