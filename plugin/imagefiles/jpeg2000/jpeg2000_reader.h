#pragma once

#include "imagefiles/image_reader.h"
#include "imagefiles/jpeg2000/jp2_boxes.h"

class Jpeg2000Decoder;

/// Reads JPEG 2000 files: JP2, and the first picture of JPX.
class CblJpeg2000Reader : public CblImageReader {
 public:
  CblJpeg2000Reader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings);
  ~CblJpeg2000Reader() override;

  /// `region` comes back in pixels of the reduced image. `info` and the rows are about the region alone,
  /// whose first row is row 0.
  bool setDecodeRegion(Rect& region, int width, int height) override;

 protected:
  ImageInfoRecord parseInfo() override;
  void startDecoding() override;
  void decodeRows(int firstRow, ImageView<std::uint8_t> lines) override;
  void decodeRows(int firstRow, ImageView<std::uint16_t> lines) override;
  void stopDecoding() override;

 private:
  std::unique_ptr<Jpeg2000Decoder> openDecoder();

  Jp2Boxes boxes_;
  std::optional<Rect> region_;  ///< in pixels of the full image; nothing = all of it
  int reduction_ = 0;
  std::unique_ptr<Jpeg2000Decoder> decoder_;
};
