#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "imagefiles/jpeg/jpeg_metadata.h"
#include "imaging/bitmap.h"
#include "platform/files/stream.h"

/// Decodes a JPEG picture row by row from the top, grey or as red, green, blue. Throws `DataError` when the
/// data are no such picture, or end before the row does.
class JpegDecoder {
 public:
  virtual ~JpegDecoder() = default;

  /// Size after the reduction.
  int width() const { return width_; }
  int height() const { return height_; }
  int channels() const { return channels_; }

  /// The next row, pixel after pixel: 8-bit samples of a picture of 8 bits, or 16-bit samples of one of 12,
  /// whose values are multiplied by 16. A decoder throws when it is asked for the other one.
  virtual void readRow(std::span<std::uint8_t> row);
  virtual void readRow(std::span<std::uint16_t> row);

 protected:
  int width_ = 0, height_ = 0, channels_ = 0;
};

/// `start` is where the JPEG data begin in the stream, which must outlive the decoder. One that accepts
/// damage makes up the pixels that are wrong or missing; with 12 bits none does.
std::unique_ptr<JpegDecoder> createJpegDecoder(CblFileStream& stream, std::int64_t start,
                                               const JpegHeader& header, int reduction = 1,
                                               bool acceptsDamage = false);

/// The position behind the picture's end marker, if its data reach one. Much faster than decoding them.
/// Throws `DataError`.
std::optional<std::int64_t> findJpegEnd(CblFileStream& stream, std::int64_t start = 0);

/// The largest of the reductions 1, 2, 4 and 8 that a decoder offers at which one side still reaches
/// `minimumSize`; 1 when that is 0.
int chooseJpegReduction(int width, int height, int minimumSize);

/// The whole picture with 24 bits, at the reduction for `minimumSize`. Throws `DataError`.
Bitmap readJpegBitmap(CblFileStream& stream, std::int64_t start = 0, int minimumSize = 0);
Bitmap readJpegBitmap(std::span<const std::byte> jpeg, int minimumSize = 0);

/// A bitmap of 24 bits as a JPEG picture without metadata.
std::vector<std::byte> writeJpegBitmap(const Bitmap& bitmap, int quality);

struct JpegEncoderSettings {
  int width = 0, height = 0;
  int channels = 3;  ///< 1 grey, 3 red, green, blue, 4 cyan, magenta, yellow, black
  int depth = 8;     ///< 8 or 12 bits; no 12 bits with 4 channels
  int quality = 75;
  bool forceBaseline = true;  ///< keeps the steps of low qualities within what every decoder reads
  bool optimized = false;     ///< Huffman tables made for this picture
  bool progressive = false;
  int xDensity = 72, yDensity = 72;  ///< pixels per inch
};

/// Writes a JPEG picture. Throws `DataError` when the settings don't fit together or the stream takes no
/// more.
class JpegEncoder {
 public:
  virtual ~JpegEncoder() = default;

  /// A marker segment with up to 65,533 bytes; comes before the rows.
  virtual void writeMarker(std::uint8_t marker, std::span<const std::byte> contents) = 0;
  /// The next row, pixel after pixel: 8-bit samples of a picture of 8 bits, or 16-bit samples of one of 12,
  /// whose lowest 4 bits are dropped.
  virtual void writeRow(std::span<const std::uint8_t> row);
  virtual void writeRow(std::span<const std::uint16_t> row);
  /// Ends the picture, for which all rows must have come.
  virtual void finish() = 0;
};

/// The stream must outlive the encoder.
std::unique_ptr<JpegEncoder> createJpegEncoder(CblFileStream& destination,
                                               const JpegEncoderSettings& settings);
