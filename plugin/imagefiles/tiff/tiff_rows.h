#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "imagefiles/tiff/lzw_decoder.h"
#include "imaging/image_view.h"
#include "platform/files/stream.h"

/// How a TIFF directory stores its pixels: in strips of whole pixels, or in tiles that hold one channel each.
struct TiffLayout {
  /// A strip or a tile in the file.
  struct Piece {
    std::uint64_t position = 0, length = 0;
  };

  int width = 0, height = 0;
  int samplesPerPixel = 1;
  int bitsPerSample = 8;  ///< 2, 4, 8 or 16
  ByteOrder byteOrder = ByteOrder::little;
  bool lzw = false;
  bool differences = false;  ///< LZW: a sample is stored as its difference to the pixel before
  int pieceRows = 0;
  int tileWidth = 0;          ///< 0 = strips
  std::vector<Piece> pieces;  ///< tiles: all of the first channel, then all of the next

  std::size_t rowBytes() const {
    return (std::size_t(width) * std::size_t(samplesPerPixel) * std::size_t(bitsPerSample) + 7) / 8;
  }
};

/// Reads the pixels of a TIFF file, with memory for a few megabytes of rows whatever its size. Throws
/// `DataError` when rows aren't in the file.
class TiffRows {
 public:
  TiffRows(CblFileStream& stream, TiffLayout layout);

  /// Fills line-planar rows with the first channels. Samples of 2 and 4 bits are stretched to 8.
  void read(int firstRow, ImageView<std::uint8_t> lines);
  void read(int firstRow, ImageView<std::uint16_t> lines);

 private:
  /// A strip that has been decoded down to a row.
  struct OpenStrip {
    int index = -1;
    int nextRow = 0;
    std::optional<LzwDecoder> decoder;
  };
  struct StripPart {
    LzwDecoder decoder;
    std::byte* out;
    int rows;
  };

  template <class Sample>
  void readAs(int firstRow, ImageView<Sample> lines);
  template <class Sample>
  void readTiles(int firstRow, ImageView<Sample> lines);
  void readBytes(std::uint64_t position, std::span<std::byte> out);
  std::byte* rowInBuffer(int row);
  void reserveRows(int count);

  void loadPlainRows(int firstRow, int count);
  void loadPackedRows(int firstRow, int count);
  void unpackStrips(int firstRow, int endRow);
  LzwDecoder decoderFor(int strip, int row);
  LzwDecoder::MoreBytes packedBytes(int strip);
  void unpackPart(StripPart& part) const;
  std::size_t stripBytes() const { return std::size_t(layout_.pieceRows) * layout_.rowBytes(); }
  bool hasLargeStrips() const;

  CblFileStream& stream_;
  TiffLayout layout_;
  std::vector<std::uint16_t> buffer_;  ///< rows as stored; those of LZW files in the program's byte order
  int bufferFirst_ = 0, bufferEnd_ = 0;
  OpenStrip openStrip_;
};
