#pragma once

#include <cstdint>

#include "imaging/image_view.h"
#include "imaging/numbers/small_matrix.h"

/// A camera's way from its own colours to those of a known space.
struct CameraColors {
  Matrix3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
  /// The part of full scale where the sensor clips; near it colours fade to grey. 0 = no fade.
  double clipLevel = 0;
};

/// Develops line-planar rows of a camera's colours; they fade by their brightest channel. Works in place too.
void applyCameraMatrixRows16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                             ImageView<std::uint16_t> destination);

/// 1 changes nothing, 0 makes every colour grey.
Matrix3 makeSaturationMatrix(double saturation);
