#include "imagefiles/psd/psd_reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "imagefiles/read_bytes.h"
#include "imaging/parallel_rows.h"

namespace {

/// Throws `DataError` when the packed bytes end before the row is full; what is too much is left out.
void unpackBits(std::span<const std::byte> packed, std::span<std::byte> row) {
  ByteReader in(packed);
  while (!row.empty()) {
    const int control = in.value<std::int8_t>();
    if (control == -128) continue;
    const std::size_t length = std::size_t(control >= 0 ? control + 1 : 1 - control);
    const std::size_t taken = std::min(length, row.size());
    if (control >= 0) {
      std::memcpy(row.data(), in.bytes(length).data(), taken);
    } else {
      std::memset(row.data(), in.u8(), taken);
    }
    row = row.subspan(taken);
  }
}

/// A file that was saved without its flattened picture has a white one in its place.
bool hasFlattenedPicture(std::span<const std::byte> resources) {
  constexpr std::size_t flagPosition = 4;
  const auto version = findImageResource(resources, ImageResourceId::versionInfo);
  return !version || version->data.size() <= flagPosition || version->data[flagPosition] != std::byte(0);
}

}  // namespace

ImageInfoRecord CblPsdReader::parseInfo() {
  enum ColorMode { grey = 1, redGreenBlue = 3 };
  constexpr std::size_t headerSize = 26;
  constexpr int largeDocument = 2;
  const std::vector<std::byte> header = readBytesAt(stream(), 0, headerSize);
  ByteReader in(header, ByteOrder::big);
  in.skip(4);
  if (in.u16() == largeDocument) throw DataError("large Photoshop documents have longer fields");
  in.skip(6);
  const int storedChannels = in.u16();
  const std::uint32_t height = in.u32(), width = in.u32();
  const int depth = in.u16(), mode = in.u16();
  checkSize(width, height);
  if (mode != grey && mode != redGreenBlue) throw ReaderError(ReaderResult::badColorModel);
  if (depth != 8 && depth != 16) throw ReaderError(ReaderResult::badDepth);

  ImageInfoRecord info;
  info.width = int(width);
  info.height = int(height);
  info.bitsPerSample = depth;
  info.samplesPerPixel = mode == grey ? 1 : 3;
  if (storedChannels < info.samplesPerPixel) throw ReaderError(ReaderResult::tooManySamples);

  const auto readLength = [&](std::int64_t position) {
    const std::vector<std::byte> bytes = readBytesAt(stream(), position, 4);
    return std::int64_t(ByteReader(bytes, ByteOrder::big).u32());
  };
  const std::int64_t resources = headerSize + 4 + readLength(headerSize);
  imageResources_ = readBytesAt(stream(), resources + 4, std::size_t(readLength(resources)));
  if (!hasFlattenedPicture(imageResources_)) throw ReaderError(ReaderResult::onlyLayers);
  const std::int64_t layers = resources + 4 + std::int64_t(imageResources_.size());
  rowBytes_ = std::size_t(width) * std::size_t(depth / 8);
  findRows(layers + 4 + readLength(layers), storedChannels, info);

  const auto resolution = findImageResource(imageResources_, ImageResourceId::resolution);
  if (resolution && resolution->data.size() >= 4) {
    const double stored = ByteReader(resolution->data, ByteOrder::big).u32() / 65536.0;
    if (stored >= 0.5) info.xResolution = info.yResolution = int(std::lround(stored));
  }
  if (auto profile = findImageResource(imageResources_, ImageResourceId::colorProfile)) {
    setProfileData(std::move(profile->data));
  }
  return info;
}

/// Packed rows follow a table with their lengths, which counts all channels.
void CblPsdReader::findRows(std::int64_t position, int storedChannels, const ImageInfoRecord& info) {
  enum Compression { none = 0, packBits = 1 };
  const std::vector<std::byte> compressionBytes = readBytesAt(stream(), position, 2);
  const int compression = ByteReader(compressionBytes, ByteOrder::big).u16();
  if (compression != none && compression != packBits) throw ReaderError(ReaderResult::badCompression);
  packed_ = compression == packBits;
  position += 2;

  const std::size_t rows = std::size_t(info.height) * std::size_t(info.samplesPerPixel);
  std::vector<std::byte> lengths;
  if (packed_) {
    const std::size_t tableSize = std::size_t(storedChannels) * std::size_t(info.height) * 2;
    lengths = readBytesAt(stream(), position, tableSize);
    position += std::int64_t(tableSize);
  }
  ByteReader length(lengths, ByteOrder::big);
  rowPositions_.assign(1, position);
  for (std::size_t row = 0; row < rows; ++row) {
    position += packed_ ? length.u16() : std::int64_t(rowBytes_);
    rowPositions_.push_back(position);
  }
}

void CblPsdReader::decodeRows(int firstRow, ImageView<std::uint8_t> lines) {
  decodeRowsAs(firstRow, lines);
}
void CblPsdReader::decodeRows(int firstRow, ImageView<std::uint16_t> lines) {
  decodeRowsAs(firstRow, lines);
}

template <class Sample>
void CblPsdReader::decodeRowsAs(int firstRow, ImageView<Sample> lines) {
  for (int channel = 0; channel < lines.channels; ++channel) {
    const std::int64_t* const rows =
        &rowPositions_[std::size_t(channel) * std::size_t(info().height) + firstRow];
    const std::vector<std::byte> stored =
        readBytesAt(stream(), rows[0], std::size_t(rows[lines.rows] - rows[0]));
    parallelRows(lines.rows, [&](int y) {
      const auto row =
          std::span(stored).subspan(std::size_t(rows[y] - rows[0]), std::size_t(rows[y + 1] - rows[y]));
      const std::span<Sample> out = lines.plane(y, channel);
      const auto outBytes = std::as_writable_bytes(out);
      packed_ ? unpackBits(row, outBytes) : void(std::ranges::copy(row, outBytes.begin()));
      for (Sample& sample : out) sample = inByteOrder(sample, ByteOrder::big);
    });
  }
}
