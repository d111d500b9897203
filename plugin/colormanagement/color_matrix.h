#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "imaging/image_view.h"
#include "imaging/numbers/small_matrix.h"

/// A camera's way from its own colours to those of a known space.
struct CameraColors {
  Matrix3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
  /// 65,536 values for a channel, before the matrix; none leaves it as it is.
  std::array<std::vector<std::uint16_t>, 3> tables;
  /// The part of full scale where the sensor clips; near it colours fade to grey. 0 = no fade.
  double clipLevel = 0;
};

/// Develops a camera raw picture: it fades by the brightest channel. Works in place too.
void applyCameraMatrixRows16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                             ImageView<std::uint16_t> destination, SampleLayout layout);
/// For the small pictures in such files: it fades by green where red or blue is bright too.
void applyColorMatrixRow16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                           ImageView<std::uint16_t> destination, SampleLayout layout);

/// 1 changes nothing, 0 makes every colour grey.
Matrix3 makeSaturationMatrix(double saturation);
