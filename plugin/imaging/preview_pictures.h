#pragma once

#include <cstdint>
#include <memory>

#include "imaging/bitmap.h"
#include "imaging/geometry/preview_geometry.h"
#include "imaging/image.h"

/// The pictures of the preview at one moment. They never change, so a copy of this is a snapshot that any
/// thread may keep. All have the size of `geometry.area` and lie as the file does, neither turned nor
/// mirrored.
struct PreviewPictures {
  PreviewGeometry geometry;
  /// The samples as the file has them, line-planar red, green, blue.
  std::shared_ptr<const Image<std::uint16_t>> source;
  /// The same with several times the pixels in both directions, for measurements in small frames. Only when
  /// the user asks for a high-resolution preview, and never while it is zoomed in.
  std::shared_ptr<const Image<std::uint16_t>> largeSource;
  /// What the tone curves start from: in the working space and its gamma, 32 bits.
  std::shared_ptr<const Bitmap> uncorrected;
  /// With each frame's corrections inside it, before soft proof and monitor profile; 32 bits.
  std::shared_ptr<const Bitmap> corrected;
  bool isDamaged = false;  ///< The file has pixels that can't be right.

  bool isEmpty() const { return !uncorrected; }
};
