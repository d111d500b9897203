#include "launcher/tiff_output.h"

#include <algorithm>
#include <cstring>

#include "launcher/thumbnail_resource.h"
#include "platform/byte_reader.h"
#include "platform/files/unfinished_files.h"

TiffOutput::TiffOutput(const std::string& path, const AcquireRecord& record)
    : format_(record),
      file_(path),
      window_(file_, tiffHeaderSize, format_.rowBytes()),
      missingSamples_(std::int64_t(format_.width) * format_.height * format_.planes) {
  sweepUnfinishedFilesBeside(path);
  if (!file_.isGood()) {
    fail(OutputStatus::notCreated);
  } else if (!format_.isValid() || !writeHeader()) {
    fail(OutputStatus::writeFailed);
  }
}

bool TiffOutput::writeHeader() {
  file_.write(buildTiffHeader(format_));
  // The file has its full length at once, so that blocks can come in any order.
  file_.seek(tiffHeaderSize + format_.imageBytes() - 1);
  return file_.write(std::string_view("\0", 1));
}

void TiffOutput::fail(OutputStatus status) {
  if (status_ == OutputStatus::good) status_ = status;
}

void TiffOutput::writeImageStrips(const AcquireRecord& record) {
  const DeliveredBlock block(record, format_);
  if (!block.isInside()) return fail(OutputStatus::writeFailed);
  if (block.samples() == 0) return;
  missingSamples_ -= block.samples();
  if (block.hasWholeRows()) {
    writeRows(block);
  } else {
    placeRows(block);
  }
  if (!file_.isGood()) fail(OutputStatus::writeFailed);
}

void TiffOutput::writeRows(const DeliveredBlock& block) {
  window_.close();
  file_.seek(tiffHeaderSize + block.top * format_.rowBytes());
  if (!block.needsConversion()) {
    file_.write(block.bytes());
    return;
  }
  constexpr std::size_t cacheSize = 256 << 10;
  const std::size_t rowBytes = block.rowBytes();
  const int rowsAtOnce = std::max(1, static_cast<int>(cacheSize / rowBytes));
  pixels_.resize(rowBytes * std::size_t(rowsAtOnce));
  for (int y = 0; y < block.rows; y += rowsAtOnce) {
    const int rows = std::min(rowsAtOnce, block.rows - y);
    for (int i = 0; i < rows; ++i)
      block.convertRow(y + i, std::span(pixels_).subspan(std::size_t(i) * rowBytes, rowBytes));
    file_.write(std::span(pixels_).first(std::size_t(rows) * rowBytes));
  }
}

/// Bits count from the most significant one of the first byte.
static void copyBits(std::span<const std::byte> source, std::int64_t sourceBit, std::span<std::byte> target,
                     std::int64_t targetBit, std::int64_t count) {
  if ((sourceBit | targetBit | count) % 8 == 0) {
    std::memcpy(&target[targetBit / 8], &source[sourceBit / 8], std::size_t(count / 8));
    return;
  }
  for (std::int64_t i = 0; i < count; ++i, ++sourceBit, ++targetBit) {
    const bool isSet = (source[sourceBit / 8] << sourceBit % 8 & std::byte(0x80)) != std::byte(0);
    const std::byte bit = std::byte(0x80) >> targetBit % 8;
    std::byte& byte = target[targetBit / 8];
    byte = isSet ? byte | bit : byte & ~bit;
  }
}

/// Puts a block that is narrower than the picture, or has only some of its planes, beside what is there.
void TiffOutput::placeRows(const DeliveredBlock& block) {
  const std::int64_t pixelBits = std::int64_t(format_.planes) * format_.depth;
  const std::int64_t firstBit = block.left * pixelBits, endBit = firstBit + block.width * pixelBits;
  window_.moveTo({.firstByte = firstBit / 8,
                  .endByte = (endBit + 7) / 8,
                  .firstRow = block.top,
                  .endRow = block.top + block.rows});

  // Whole pixels are copied in one piece.
  const std::int64_t pieces = block.hasAllPlanes() ? 1 : block.width;
  const std::int64_t pieceBits = std::int64_t(block.width) * block.planes * format_.depth / pieces;
  pixels_.resize(block.rowBytes());
  for (int y = 0; y < block.rows; ++y) {
    block.convertRow(y, pixels_);
    const std::span<std::byte> row = window_.row(block.top + y);
    std::int64_t target = firstBit % 8 + std::int64_t(block.firstPlane) * format_.depth;
    for (std::int64_t i = 0; i < pieces; ++i, target += pixelBits)
      copyBits(pixels_, i * pieceBits, row, target, pieceBits);
  }
}

void TiffOutput::finish() {
  window_.close();
  if (!file_.isGood()) fail(OutputStatus::writeFailed);
  if (missingSamples_ > 0) fail(OutputStatus::incomplete);
  if (status_ == OutputStatus::good) writeThumbnailResource();
  if (status_ == OutputStatus::good && !file_.commit()) fail(OutputStatus::writeFailed);
}

void TiffOutput::writeThumbnailResource() {
  const std::vector<std::byte> resource =
      makeThumbnailResource(format_, [this](int y, std::span<std::byte> row) {
        file_.seek(tiffHeaderSize + y * format_.rowBytes());
        if (!file_.read(row)) fail(OutputStatus::incomplete);
      });
  const std::int64_t place = tiffHeaderSize + format_.imageBytes();
  file_.seek(place);
  file_.write(resource);

  ByteWriter link;
  link.u32(std::uint32_t(resource.size()));
  link.u32(std::uint32_t(place));
  file_.seek(tiffThumbnailLink);
  file_.write(link.written());
}
