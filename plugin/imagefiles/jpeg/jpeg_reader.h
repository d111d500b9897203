/*
 * Declares a reader that takes size and metadata from the segments in front of the pixels and then
 * delivers rows as samples of 8 or 16 bits.
 */
#pragma once

#include "imagefiles/image_reader.h"
#include "imagefiles/jpeg/jpeg_codec.h"

/// Reads JPEG files, and JPEG pictures inside other files.
class CblJpegReader : public CblImageReader {
 public:
  /// `start` is where the JPEG data begin in the stream.
  CblJpegReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings, std::int64_t start = 0);

  void readExifFields(std::span<ExifField> fields) override;

 protected:
  ImageInfoRecord parseInfo() override;
  void startDecoding() override;
  void decodeRows(int firstRow, ImageView<std::uint8_t> lines) override;
  void decodeRows(int firstRow, ImageView<std::uint16_t> lines) override;
  void stopDecoding() override;

  bool drawEmbeddedThumbnail(Bitmap& target) override;
  std::unique_ptr<TiffMetadata> openMetadata() override;
  std::vector<std::byte> readImageResources() override;
  bool wantsDefaultProfile() const override { return true; }

 private:
  template <class Sample>
  void decodeRowsAs(int firstRow, ImageView<Sample> lines);

  std::int64_t start_;
  JpegMetadata metadata_;
  // Divisor for both sides, chosen in parseInfo and passed to each new decoder.
  int reduction_ = 1;
  std::unique_ptr<JpegDecoder> decoder_;
  // The row that the decoder delivers next; 0 after each startDecoding.
  int nextRow_ = 0;
};
