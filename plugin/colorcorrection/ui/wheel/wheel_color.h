#pragma once

#include <optional>

#include "imaging/numbers/hue.h"

/// The colour of a colour wheel, and the part of all hues and lightnesses that the wheel shows.
/// Colours and positions run from 0 to 1. The view follows a colour that leaves it.
class WheelColor {
 public:
  const RgbDouble& color() const { return color_; }
  HslColor hsl() const { return colorToHueSaturation(color_); }
  void setColor(const RgbDouble& color);
  /// What isn't given stays.
  void setHsl(std::optional<double> hue, std::optional<double> saturation, std::optional<double> lightness);

  void zoomIn() { zoomTo(zoomLevel_ + 1); }
  void zoomOut() { zoomTo(zoomLevel_ - 1); }
  double getZoomScale() const;
  void centreViewOnColor(const RgbDouble& color);

  double fieldXToHue(double position) const;
  double hueToFieldX(double hue) const;
  double barToLightness(double position) const;
  double lightnessToBar(double lightness) const;

 private:
  void zoomTo(int level);
  bool isColorOutsideView() const;

  RgbDouble color_;
  double hueCentre_ = 0, lightnessCentre_ = 0.5;
  int zoomLevel_ = 0;
};
