#pragma once

#include <optional>

#include "cameraraw/raw_picture.h"
#include "colormanagement/color_matrix.h"
#include "colormanagement/working_space.h"

/// A camera with the settings for one of its pictures. Temperature, tint and gains always agree.
class CblCameraModel {
 public:
  CblCameraModel(RawCameraRecord camera, const RawDevelopmentSettings& settings);
  /// The balance is as shot, or that of daylight when the file doesn't say.
  explicit CblCameraModel(RawCameraRecord camera);

  const RawDevelopmentSettings& settings() const { return settings_; }
  void setGains(BalanceGains gains, BalanceKind kind);
  /// Kelvin; a tint above 1 makes the picture more magenta.
  void setTemperature(double temperature, double tint);

  /// It leads from the samples of the decoded file to linear values of the working space.
  CameraColors getDevelopmentMatrix(const WorkingSpace& space) const;

  /// Tells how much more noise than at ISO 100 is to be expected.
  double cameraNoiseFactor() const;

 private:
  BalanceGains gainsOfTemperature(double temperature) const;

  RawCameraRecord camera_;
  RawDevelopmentSettings settings_;
};

/// The primaries of sRGB, which the matrices of cameras lead to.
WorkingSpace sRgbSpace();
