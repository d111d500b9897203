#pragma once

#include <cstdint>
#include <vector>

#include "imagefiles/image_reader.h"

/// Reads the flattened image of Photoshop files, grey or red, green, blue. The program's own IRI files, which
/// hold the infrared scan of a picture, are such files with one channel.
class CblPsdReader : public CblImageReader {
 public:
  using CblImageReader::CblImageReader;

 protected:
  ImageInfoRecord parseInfo() override;
  void decodeRows(int firstRow, ImageView<std::uint8_t> lines) override;
  void decodeRows(int firstRow, ImageView<std::uint16_t> lines) override;
  std::vector<std::byte> readImageResources() override { return imageResources_; }

 private:
  void findRows(std::int64_t position, int storedChannels, const ImageInfoRecord& info);
  template <class Sample>
  void decodeRowsAs(int firstRow, ImageView<Sample> lines);

  bool packed_ = false;
  std::size_t rowBytes_ = 0;
  /// Where each row starts, all rows of the first channel, then all of the next; and where the last one ends.
  std::vector<std::int64_t> rowPositions_;
  std::vector<std::byte> imageResources_;
};
