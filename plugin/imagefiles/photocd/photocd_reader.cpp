/*
 * Serves a PhotoCD pack in steps that must run in this order: `parseInfo` loads the pack,
 * `startDecoding` builds its largest picture, and `decodeRows` hands out rows of it.
 */
#include "imagefiles/photocd/photocd_reader.h"

#include <algorithm>

#include "imagefiles/read_bytes.h"
#include "imagefiles/split_pixels.h"

ImageInfoRecord CblPhotoCdReader::parseInfo() {
  // Bytes past 64 MiB are left unread, whatever the stream's size.
  constexpr std::int64_t longestPack = 64 << 20;
  try {
    pack_.emplace(readBytesAt(stream(), 0, std::uint64_t(std::min(stream().size(), longestPack))));
  } catch (const DataError&) {
    throw ReaderError(ReaderResult::failed);
  }
  ImageInfoRecord info;
  info.width = pack_->width();
  info.height = pack_->height();
  info.samplesPerPixel = 3;
  info.bitsPerSample = 8;
  return info;
}

void CblPhotoCdReader::startDecoding() {
  picture_ = pack_->decode();
}

void CblPhotoCdReader::decodeRows(int firstRow, ImageView<std::uint8_t> lines) {
  for (int y = 0; y < lines.rows; ++y) splitPixels<3>(picture_.pixel(0, firstRow + y), lines, y);
}

/// The larger pictures take much longer and show no more at this size.
bool CblPhotoCdReader::drawEmbeddedThumbnail(Bitmap& target) {
  // Before `parseInfo` has succeeded there is no pack, and the answer is false.
  return pack_ && drawStoredThumbnail(pack_->decodeBase(), target);
}
