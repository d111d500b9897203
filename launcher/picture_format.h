#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "interfaces/acquire.h"

/// Size and samples of a delivered picture, as they stand in its file.
struct PictureFormat {
  /// Taken from the record after the module's start.
  explicit PictureFormat(const AcquireRecord& record);

  /// Tells whether a file can hold such a picture.
  bool isValid() const;
  /// Rows begin at whole bytes.
  std::int64_t rowBytes() const { return (std::int64_t(width) * planes * depth + 7) / 8; }
  std::int64_t imageBytes() const { return rowBytes() * height; }

  int width, height;
  int planes;
  int depth;  ///< bits per sample: 1, 8 or 16
  bool isLab, isCmyk;
  Fixed resolution;  ///< pixels per inch
};

/// Where the image data begin in the file.
inline constexpr std::int64_t tiffHeaderSize = 230;
/// Where the header has the length of the block with the thumbnail, followed by the offset of the block.
inline constexpr std::int64_t tiffThumbnailLink = 182;

std::vector<std::byte> buildTiffHeader(const PictureFormat& format);
