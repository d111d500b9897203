#pragma once

#include <memory>
#include <optional>

#include "imagefiles/image_reader.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "imagefiles/tiff/tiff_rows.h"

/// Reads TIFF files, and the program's own DT files, which are TIFF files too: grey or red, green, blue, in
/// strips of whole pixels or tiles of single channels, plain or with LZW.
class CblTiffReader : public CblImageReader {
 public:
  using CblImageReader::CblImageReader;

  bool isReducedImage() const override { return reducedImage_; }

 protected:
  ImageInfoRecord parseInfo() override;
  void startDecoding() override;
  void decodeRows(int firstRow, ImageView<std::uint8_t> lines) override;
  void decodeRows(int firstRow, ImageView<std::uint16_t> lines) override;
  void stopDecoding() override { rows_.reset(); }

  std::unique_ptr<TiffMetadata> openMetadata() override;
  MetadataBlocks readMetadataBlocks() override;
  std::vector<std::byte> readImageResources() override;

 private:
  template <class Sample>
  void decodeRowsAs(int firstRow, ImageView<Sample> lines);
  void readProfile(const TiffMetadata& file);
  void readTransferFunction(const TiffMetadata& file);
  bool selectReducedImage(TiffMetadata& file);
  void parseLayout(const TiffMetadata& file);
  void parseSamples(const TiffMetadata& file);
  void parseCompression(const TiffMetadata& file);
  void parseStrips(const TiffMetadata& file);
  void parseTiles(const TiffMetadata& file);

  TiffLayout layout_;
  int photometric_ = 0, compression_ = 0;
  bool separatePlanes_ = false;
  bool hasPremultipliedAlpha_ = false;  ///< in the channel behind the colours
  bool reducedImage_ = false;
  std::optional<TiffRows> rows_;
};

/// The file's tags as its full image has them. Throws `DataError`.
TiffMetadata openMainImage(CblFileStream& stream);

/// The position of the infrared channel that the program adds to a scan; 0 when there is none, and the end of
/// the file when it has been lost. The channel ends the file. Some programs that write a file anew keep its
/// end, others don't, but the tag goes on saying where the channel was. Only appended directories may follow.
std::int64_t findInfraredChannel(const TiffMetadata& file, std::int64_t fileSize);
