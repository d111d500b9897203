#pragma once

#include <optional>

#include "imaging/numbers/hue.h"

/// The colour of a colour wheel, its bounds, and the part of all hues and lightnesses that the wheel shows.
/// Colours and positions run from 0 to 1. The view follows a colour that leaves it.
class WheelColor {
 public:
  const RgbDouble& color() const { return color_; }
  HslColor hsl() const { return colorToHueSaturation(color_); }
  void setColor(const RgbDouble& color);
  /// What isn't given stays, as far as the bounds allow.
  void setHsl(std::optional<double> hue, std::optional<double> saturation, std::optional<double> lightness);
  void setMinimumColor(const RgbDouble& color);
  void setMaximumColor(const RgbDouble& color);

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
  void clampColorToBounds();
  bool isColorOutsideView() const;

  RgbDouble color_, minimum_, maximum_{1, 1, 1};
  double hueCentre_ = 0, lightnessCentre_ = 0.5;
  int zoomLevel_ = 0;
};
