#pragma once

#include <memory>
#include <optional>
#include <string>

#include "imagefiles/image_reader.h"
#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"
#include "pipeline/run_settings.h"
#include "settings/frames/output_size.h"

// Pictures that are only looked at don't take the road. They come in sRGB like the rest of the desktop,
// whatever gamma and profile their file has.

/// A reader whose 8-bit rows are sRGB, or null when no reader takes the file. It may decode a smaller picture
/// as long as one side keeps `minimumSize`; 0 asks for all pixels.
std::unique_ptr<CblImageReader> openSrgbReader(const std::string& path, int minimumSize,
                                               const RunSettings& settings);
int exifOrientationOf(CblImageReader& reader);
/// The size at which the picture has square pixels: the side with the lower resolution is stretched.
PixelSize squarePixelSize(const ImageInfoRecord& info);

struct UnturnedThumbnail {
  Bitmap picture;  ///< has 24 bits; empty when there is none
  int exifOrientation = 1;
  /// `done` without a picture means that the file brings no thumbnail along.
  ReaderResult result = ReaderResult::failed;
  bool hasReader = false;  ///< the file could be opened, and its name or contents are of a known format
};

/// No side is longer than `side`.
UnturnedThumbnail readUnturnedThumbnail(const std::string& path, int side, const RunSettings& settings,
                                        ThumbnailSource source = ThumbnailSource::any);
/// The same picture upright, for choosers. It is empty when the file can't be read. An `orientation` takes
/// the place of the file's own.
Bitmap readFileThumbnail(const std::string& path, int side, const RunSettings& settings,
                         std::optional<PreviewOrientation> orientation = {});
