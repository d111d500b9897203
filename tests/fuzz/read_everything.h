#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "imagefiles/image_reader.h"
#include "imagefiles/tags/source_tags.h"
#include "imagefiles/tags/tag_numbers.h"

/// Asks a reader for everything that it can say about a file in memory. Pixels are read of pictures up to
/// `mostPixels`.
template <class Reader, std::int64_t mostPixels = 1 << 22>
int readEverything(const std::uint8_t* data, std::size_t size) {
  const auto bytes = reinterpret_cast<const std::byte*>(data);
  ImageReaderSettings settings;
  settings.preferReducedImage = size % 2 == 1;
  settings.minimumSize = size % 3 == 1 ? 5 : 0;
  settings.allowCmyk = size % 5 == 1;
  Reader reader(std::make_shared<CblMemoryStream>(std::vector(bytes, bytes + size)), settings);
  const ReaderResult result = reader.readInfo();

  reader.readTagDirectory().buildExifSegment();
  reader.getMetadataBlocks();
  reader.getImageResource(ImageResourceId::iptc);
  reader.getProfileDescription();
  std::vector<ExifField> fields = {{Tag::orientation},
                                   {Tag::exifPointer, Tag::makerNote},
                                   {Tag::gpsPointer, 2},
                                   {Tag::printImageMatching, 1}};
  reader.readExifFields(fields);
  if (result != ReaderResult::done) return 0;

  const ImageInfoRecord& info = reader.info();
  if (std::int64_t(info.width) * info.height > mostPixels) return 0;
  Bitmap thumbnail(16, 16, 32);
  reader.drawThumbnail(thumbnail);
  if (reader.beginReading() != ReaderResult::done) return 0;
  const int bandRows = std::min(info.height, 5);
  std::vector<std::uint16_t> band(std::size_t(info.width) * std::size_t(bandRows) * 3);
  for (int row = 0; row + bandRows <= info.height; row += bandRows) {
    const ImageView<std::uint16_t> lines(band.data(), bandRows, info.width, 3);
    if (reader.readRows(row, 0, lines) != ReaderResult::done) break;
  }
  reader.readRows(0, info.width / 2, ImageView<std::uint16_t>(band.data(), 1, 1, 1));
  reader.endReading();
  return 0;
}
