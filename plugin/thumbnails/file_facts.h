#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "imagefiles/tags/exif_fields.h"
#include "imaging/geometry/orientation.h"
#include "settings/frames/output_size.h"

// What a picture file of any format says about itself. No pixels are read, and any thread may ask.

struct ImageFileSize {
  int width = 0, height = 0;  ///< unturned
  std::int64_t bytes = 0;
  PixelSize square = {};    ///< with square pixels, whatever those of the file are
  double resolution = 0;    ///< square pixels per inch
  int exifOrientation = 1;  ///< 1 to 8
};
std::optional<ImageFileSize> readImageSize(const std::string& path);
/// "6000 x 4000 Pixel (7.25 MB)"
std::string describeImageSize(const ImageFileSize& size);

/// The orientation that shows the picture upright.
PreviewOrientation readFileOrientation(const std::string& path);

/// The whole table of `copyExifFieldTable`, with the values that the file has.
std::vector<ExifField> readFileExifFields(const std::string& path);
