/*
 * Keeps the pack from `parseInfo` on, while the decoded picture lives from `startDecoding` to
 * `stopDecoding`.
 */
#pragma once

#include "imagefiles/image_reader.h"
#include "imagefiles/photocd/photocd_pack.h"

/// Reads PhotoCD image packs.
class CblPhotoCdReader : public CblImageReader {
 public:
  using CblImageReader::CblImageReader;

 protected:
  ImageInfoRecord parseInfo() override;
  void startDecoding() override;
  void decodeRows(int firstRow, ImageView<std::uint8_t> lines) override;
  void stopDecoding() override { picture_ = {}; }
  bool drawEmbeddedThumbnail(Bitmap& target) override;

 private:
  // Empty until `parseInfo` has read a valid pack.
  std::optional<PhotoCdPack> pack_;
  Bitmap picture_;
};
