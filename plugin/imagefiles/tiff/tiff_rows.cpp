/*
 * Turns the strips or tiles of a TIFF file into line-planar rows of 8 or 16 bits. Both read
 * methods end in readAs, which hands tiles to readTiles and otherwise has the rows loaded into
 * buffer_, then splits them into channels in parallel. Uncompressed rows are loaded afresh for
 * each call, while LZW rows stay in the buffer and are unpacked ahead, which pays when callers go
 * down the image. The stream is used from the calling thread alone; parallel work gets bytes that
 * are already in memory.
 */
#include "imagefiles/tiff/tiff_rows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagefiles/split_pixels.h"
#include "imaging/parallel_rows.h"
#include "platform/data_error.h"

namespace {

/// Unpacked ahead, so that all processors have strips to unpack. Longer strips are unpacked in parts.
constexpr std::size_t bandBytes = 4 << 20;
constexpr std::size_t packedPortion = 1 << 18;

// Makes the pixel size a template argument. Whatever isn't 1 to 3 takes the case of four, so a
// layout may have four samples per pixel at most.
template <class Sample, class Convert>
void splitPixels(int pixelSize, const Sample* stored, ImageView<Sample> lines, int y,
                 const Convert& convert) {
  switch (pixelSize) {
    case 1:
      return splitPixels<1>(stored, lines, y, convert);
    case 2:
      return splitPixels<2>(stored, lines, y, convert);
    case 3:
      return splitPixels<3>(stored, lines, y, convert);
    default:
      return splitPixels<4>(stored, lines, y, convert);
  }
}

/// Samples of 2 or 4 bits, most significant first, stretched to the range of 8 bits.
void splitSmallSamples(const TiffLayout& layout, const std::uint8_t* stored, ImageView<std::uint8_t> lines,
                       int y) {
  const int bits = layout.bitsPerSample, largest = (1 << bits) - 1;
  for (int channel = 0; channel < lines.channels; ++channel) {
    const auto out = lines.plane(y, channel);
    for (std::size_t x = 0; x < out.size(); ++x) {
      // With 2 bits and three samples per pixel, channel 2 of pixel 1 begins at bit (1 * 3 + 2) *
      // 2 = 10: byte 1, shifted right by 8 - 2 - 2 = 4.
      const std::size_t bit =
          (x * std::size_t(layout.samplesPerPixel) + std::size_t(channel)) * std::size_t(bits);
      const int value = stored[bit / 8] >> (8 - bits - int(bit % 8)) & largest;
      out[x] = std::uint8_t(value * 255 / largest);
    }
  }
}

/// Brings an unpacked row into the program's byte order and adds up what is stored as differences.
template <class Sample>
void finishRow(const TiffLayout& layout, std::byte* row) {
  const std::size_t pixelSize = std::size_t(layout.samplesPerPixel);
  const std::span<Sample> samples(reinterpret_cast<Sample*>(row), std::size_t(layout.width) * pixelSize);
  // Must come before the sums below, which carry from the low byte into the high one.
  for (Sample& sample : samples) sample = inByteOrder(sample, layout.byteOrder);
  if (!layout.differences) return;
  // The first pixel is stored as it is. Sums wrap around, which is how a step down is stored: in 8
  // bits, 250 and a difference of 10 give 4.
  for (std::size_t i = pixelSize; i < samples.size(); ++i)
    samples[i] = Sample(samples[i] + samples[i - pixelSize]);
}

}  // namespace

TiffRows::TiffRows(CblFileStream& stream, TiffLayout layout) : stream_(stream), layout_(std::move(layout)) {}

/// Unpacked in parts, one after the other, instead of whole and side by side.
bool TiffRows::hasLargeStrips() const {
  return stripBytes() >= bandBytes;
}

void TiffRows::read(int firstRow, ImageView<std::uint8_t> lines) {
  readAs(firstRow, lines);
}
void TiffRows::read(int firstRow, ImageView<std::uint16_t> lines) {
  readAs(firstRow, lines);
}

template <class Sample>
void TiffRows::readAs(int firstRow, ImageView<Sample> lines) {
  if (layout_.tileWidth > 0) return readTiles(firstRow, lines);
  layout_.lzw ? loadPackedRows(firstRow, lines.rows) : loadPlainRows(firstRow, lines.rows);
  // finishRow has already brought LZW rows into the program's order; swapping them again would
  // spoil them.
  const ByteOrder order = layout_.lzw ? ByteOrder::little : layout_.byteOrder;
  parallelRows(lines.rows, [&](int y) {
    const auto* stored = reinterpret_cast<const Sample*>(rowInBuffer(firstRow + y));
    if constexpr (sizeof(Sample) == 1) {
      if (layout_.bitsPerSample < 8) return splitSmallSamples(layout_, stored, lines, y);
    }
    if (order == ByteOrder::big) {
      splitPixels(layout_.samplesPerPixel, stored, lines, y,
                  [](Sample sample) { return inByteOrder(sample, ByteOrder::big); });
    } else {
      splitPixels(layout_.samplesPerPixel, stored, lines, y, [](Sample sample) { return sample; });
    }
  });
}

// Copies straight from the tiles, without buffer_. Their samples are taken as uncompressed and as
// wide as Sample.
template <class Sample>
void TiffRows::readTiles(int firstRow, ImageView<Sample> lines) {
  const int across = (layout_.width - 1) / layout_.tileWidth + 1;
  const int down = (layout_.height - 1) / layout_.pieceRows + 1;
  std::vector<Sample> tile;
  for (int done = 0; done < lines.rows;) {
    const int row = firstRow + done, rowInTile = row % layout_.pieceRows;
    const int rows = std::min(lines.rows - done, layout_.pieceRows - rowInTile);
    tile.resize(std::size_t(rows) * std::size_t(layout_.tileWidth));
    const ImageView<Sample> part(tile.data(), rows, layout_.tileWidth, 1);
    for (int piece = 0; piece < lines.channels * across; ++piece) {
      const int channel = piece / across, column = piece % across;
      // With 4 tiles across and 3 down, row 300 in tiles of 256 rows, channel 1 and column 2 give
      // (1 * 3 + 1) * 4 + 2 = 18.
      const std::size_t index = (std::size_t(channel) * down + row / layout_.pieceRows) * across + column;
      const std::uint64_t offset =
          std::uint64_t(rowInTile) * std::uint64_t(layout_.tileWidth) * sizeof(Sample);
      readBytes(layout_.pieces[index].position + offset, std::as_writable_bytes(std::span(tile)));
      // Tiles at the right edge are stored in full width, so their padding is cut off here.
      const int left = column * layout_.tileWidth, width = std::min(layout_.tileWidth, layout_.width - left);
      for (int y = 0; y < rows; ++y) {
        std::ranges::transform(part.row(y).first(std::size_t(width)),
                               lines.plane(done + y, channel).begin() + left,
                               [&](Sample sample) { return inByteOrder(sample, layout_.byteOrder); });
      }
    }
    done += rows;
  }
}

void TiffRows::readBytes(std::uint64_t position, std::span<std::byte> out) {
  stream_.seek(std::int64_t(position), SeekFrom::start);
  if (stream_.read(out.data(), out.size()) != out.size()) throw DataError("the file ends before the image");
}

std::byte* TiffRows::rowInBuffer(int row) {
  return reinterpret_cast<std::byte*>(buffer_.data()) + std::size_t(row - bufferFirst_) * layout_.rowBytes();
}

// Growing may move the buffer, so pointers from rowInBuffer must be taken afterwards. The 16-bit
// words keep 16-bit samples aligned.
void TiffRows::reserveRows(int count) {
  const std::size_t words = (std::size_t(count) * layout_.rowBytes() + 1) / 2;
  if (words > buffer_.size()) buffer_.resize(words);
}

/// Strips that follow each other in the file are read at once.
void TiffRows::loadPlainRows(int firstRow, int count) {
  const std::size_t rowBytes = layout_.rowBytes();
  reserveRows(count);
  bufferFirst_ = firstRow;
  std::uint64_t position = 0;
  std::span<std::byte> joined;
  for (int row = firstRow; row < firstRow + count;) {
    const int rowInStrip = row % layout_.pieceRows;
    const int rows = std::min(firstRow + count - row, layout_.pieceRows - rowInStrip);
    const std::uint64_t start =
        layout_.pieces[std::size_t(row / layout_.pieceRows)].position + std::uint64_t(rowInStrip) * rowBytes;
    const std::size_t length = std::size_t(rows) * rowBytes;
    // Rows stand in the buffer without gaps, so a strip that follows in the file also follows in
    // memory and just lengthens the pending read.
    if (!joined.empty() && start == position + joined.size()) {
      joined = {joined.data(), joined.size() + length};
    } else {
      readBytes(position, joined);
      position = start;
      joined = {rowInBuffer(row), length};
    }
    row += rows;
  }
  readBytes(position, joined);
}

/// Rows that come more or less in order find their strips unpacked; others get just their own.
void TiffRows::loadPackedRows(int firstRow, int count) {
  const int endRow = firstRow + count;
  const bool goesOn = firstRow >= bufferFirst_ && firstRow <= bufferEnd_ + layout_.pieceRows;
  if (goesOn && endRow <= bufferEnd_) return;
  const int kept = goesOn ? std::max(bufferEnd_ - firstRow, 0) : 0;
  // Must run before bufferFirst_ changes, since rowInBuffer counts from it. The two ranges may
  // overlap.
  if (kept > 0) std::memmove(buffer_.data(), rowInBuffer(firstRow), std::size_t(kept) * layout_.rowBytes());

  const int bandRows = int(std::min(bandBytes / layout_.rowBytes(), std::size_t(layout_.height))) + 1;
  int newEnd = goesOn ? std::max(endRow, firstRow + bandRows) : endRow;
  // Small strips are unpacked to their end: with 64 rows each, an end at row 100 moves to 128.
  if (!hasLargeStrips()) newEnd = (newEnd + layout_.pieceRows - 1) / layout_.pieceRows * layout_.pieceRows;
  newEnd = std::min(newEnd, layout_.height);

  reserveRows(newEnd - firstRow);
  bufferFirst_ = firstRow;
  // Until unpacking succeeds, just the kept rows count as loaded, so an exception leaves no row
  // marked that isn't there.
  bufferEnd_ = firstRow + kept;
  unpackStrips(bufferEnd_, newEnd);
  bufferEnd_ = newEnd;
}

// Making a decoder for a small strip reads all its packed bytes, so that is done one after the
// other, and the unpacking then runs in parallel without the stream. Large strips fetch bytes
// while they unpack and stay in this thread. The range must hold at least one row.
void TiffRows::unpackStrips(int firstRow, int endRow) {
  std::vector<StripPart> parts;
  int strip = 0;
  for (int row = firstRow; row < endRow;) {
    strip = row / layout_.pieceRows;
    const int rows = std::min(endRow - row, layout_.pieceRows - row % layout_.pieceRows);
    parts.push_back({decoderFor(strip, row), rowInBuffer(row), rows});
    if (hasLargeStrips()) unpackPart(parts.back());
    row += rows;
  }
  if (!hasLargeStrips()) parallelRows(int(parts.size()), [&](int i) { unpackPart(parts[std::size_t(i)]); });
  // The last decoder now stands at endRow and is kept, so that the next call can go on inside this
  // strip.
  openStrip_ = {strip, endRow, std::move(parts.back().decoder)};
}

/// A decoder that stands at the row.
LzwDecoder TiffRows::decoderFor(int strip, int row) {
  // LZW can't be unpacked backwards, so a row above the open one starts the strip again. With
  // strips of 64 rows, row 150 opens strip 2 at row 128 and skips 22 rows.
  const bool goesOn = openStrip_.decoder && openStrip_.index == strip && openStrip_.nextRow <= row;
  if (!goesOn) openStrip_ = {strip, strip * layout_.pieceRows, LzwDecoder(packedBytes(strip))};
  LzwDecoder decoder = *std::exchange(openStrip_.decoder, std::nullopt);
  decoder.skip(std::size_t(row - openStrip_.nextRow) * layout_.rowBytes());
  return decoder;
}

/// The packed bytes of a strip: all at once, so that strips can be unpacked side by side, or in portions.
LzwDecoder::MoreBytes TiffRows::packedBytes(int strip) {
  const TiffLayout::Piece& piece = layout_.pieces[std::size_t(strip)];
  // Every code has 12 bits at most and stands for a byte at least, but for one clear code in some thousand.
  const std::uint64_t longest = 2 * stripBytes() + 16;
  const std::uint64_t behind =
      std::uint64_t(std::max<std::int64_t>(stream_.size() - std::int64_t(piece.position), 0));
  // Capped by what the strip can need and by what the file still has, so that a wrong length
  // doesn't ask for a huge vector.
  const std::uint64_t length = std::min({piece.length, longest, behind});
  const auto readPortion = [this](std::uint64_t position, std::uint64_t count) {
    std::vector<std::byte> bytes(count);
    readBytes(position, bytes);
    return bytes;
  };
  if (!hasLargeStrips()) {
    return [bytes = readPortion(piece.position, length)]() mutable { return std::exchange(bytes, {}); };
  }
  // 600 KiB come as 256, 256 and 88, then as empty vectors. The function holds this, so the object
  // must stay in place while the decoder lives.
  return [readPortion, position = piece.position, end = piece.position + length]() mutable {
    const std::uint64_t count = std::min<std::uint64_t>(packedPortion, end - position);
    position += count;
    return readPortion(position - count, count);
  };
}

// Parts of small strips run side by side, each writing to its own rows. Rows of 2 and 4 bits stay
// packed for splitSmallSamples.
void TiffRows::unpackPart(StripPart& part) const {
  const std::size_t rowBytes = layout_.rowBytes();
  for (std::byte* row = part.out; part.rows > 0; --part.rows, row += rowBytes) {
    if (part.decoder.read({row, rowBytes}) != rowBytes) throw DataError("a strip ends too early");
    if (layout_.bitsPerSample == 16) finishRow<std::uint16_t>(layout_, row);
    if (layout_.bitsPerSample == 8) finishRow<std::uint8_t>(layout_, row);
  }
}
