#include "launcher/delivered_block.h"

#include <algorithm>
#include <functional>

#include "imaging/sample_kernels.h"

namespace {

template <class Sample>
void interleave(std::span<const std::byte> row, int planes, std::span<std::byte> pixels) {
  const std::size_t samples = row.size() / sizeof(Sample);
  interleavePlanarRow<Sample>({reinterpret_cast<const Sample*>(row.data()), samples}, planes,
                              {reinterpret_cast<Sample*>(pixels.data()), samples});
}

/// Moves the chroma of Lab pixels from the host's range, which has its zero in the middle, to the file's,
/// which is signed. The offset is one less than half the range; readers of these files expect it.
template <class Sample>
void offsetChroma(std::span<std::byte> pixels, int firstPlane, int planes) {
  constexpr Sample offset = Sample(-1) / 2;
  auto* samples = reinterpret_cast<Sample*>(pixels.data());
  const std::size_t count = pixels.size() / sizeof(Sample);
  for (int plane = std::max(firstPlane, 1) - firstPlane; plane < planes; ++plane) {
    for (std::size_t i = std::size_t(plane); i < count; i += std::size_t(planes))
      samples[i] = Sample(samples[i] - offset);
  }
}

}  // namespace

DeliveredBlock::DeliveredBlock(const AcquireRecord& record, const PictureFormat& format)
    : left(record.theRect.left),
      top(record.theRect.top),
      width(shortRectWidth(record.theRect)),
      rows(shortRectHeight(record.theRect)),
      firstPlane(record.loPlane),
      planes(record.hiPlane - record.loPlane + 1),
      format_(format),
      data_(static_cast<const std::byte*>(record.data)),
      isLinePlanar_(planes > 1 && format.depth >= 8 && record.colBytes == format.depth / 8) {}

bool DeliveredBlock::isInside() const {
  return left >= 0 && top >= 0 && width >= 0 && rows >= 0 && left + width <= format_.width &&
         top + rows <= format_.height && firstPlane >= 0 && planes > 0 &&
         firstPlane + planes <= format_.planes;
}

bool DeliveredBlock::needsConversion() const {
  return isLinePlanar_ || format_.isLab || format_.isCmyk;
}

void DeliveredBlock::convertRow(int y, std::span<std::byte> pixels) const {
  const auto row = bytes().subspan(std::size_t(y) * rowBytes(), rowBytes());
  if (!isLinePlanar_) {
    std::ranges::copy(row, pixels.begin());
  } else if (format_.depth == 8) {
    interleave<std::uint8_t>(row, planes, pixels);
  } else {
    interleave<std::uint16_t>(row, planes, pixels);
  }
  if (format_.isLab && format_.depth == 8) offsetChroma<std::uint8_t>(pixels, firstPlane, planes);
  if (format_.isLab && format_.depth == 16) offsetChroma<std::uint16_t>(pixels, firstPlane, planes);
  // The host's inks are 0 where there is full colour, the file's where there is none.
  if (format_.isCmyk) std::ranges::transform(pixels, pixels.begin(), std::bit_not());
}
