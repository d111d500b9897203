#pragma once

#include <memory>
#include <optional>

#include "cameraraw/raw_metadata.h"
#include "cameraraw/raw_picture.h"
#include "imagefiles/image_files.h"
#include "platform/files/raw_cache.h"
#include "platform/progress.h"

/// Reads camera files. Size, tags and thumbnails come from the file itself. Its rows are the camera's own
/// linear colours, see `CblCameraModel`; for them it is decoded once, into the cache.
class CblCameraRawReader : public CblImageReader {
 public:
  CblCameraRawReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings,
                     RawCameraRecord camera, RawCachePlace cache);

  bool isCameraRaw() const override { return true; }
  /// Its white level is known after `convert`.
  const RawCameraRecord& cameraRecord() const { return camera_; }

  bool needsRawConversion() const;
  /// Finds the decoded file, or makes it, or waits for another thread or program that is making it. Reading
  /// rows does this too, but can't be watched or cancelled.
  ReaderResult convert(Progress& progress, bool mayTrimCache = true);

 protected:
  ImageInfoRecord parseInfo() override;
  void decodeRows(int firstRow, ImageView<std::uint16_t> lines) override;
  bool drawEmbeddedThumbnail(Bitmap& target) override;
  bool drawThumbnailFromPixels(Bitmap& target) override;
  std::unique_ptr<TiffMetadata> openMetadata() override;
  MetadataBlocks readMetadataBlocks() override;
  std::vector<std::byte> readImageResources() override;

 private:
  bool openConverted();
  RawMetadata& metadata();

  RawCameraRecord camera_;
  RawCachePlace cache_;
  std::unique_ptr<CblImageReader> converted_;
  std::optional<RawMetadata> metadata_;
};

/// A profile of this name in the user's colour folder describes the developed colours of all of the camera's
/// files, as if they had it embedded.
std::string cameraProfileFileName(const RawCameraRecord& camera);

/// The cache as it answers for a file of this camera.
RawCache rawCacheAt(const RawCachePlace& place, const RawCameraRecord& camera = {});

/// It serves `openImageReader` and `imageTypeOfFile`.
CameraRawOpener cameraRawOpener(RawCachePlace cache = {}, ImageReaderSettings settings = {});
