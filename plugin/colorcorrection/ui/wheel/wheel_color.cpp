/*
 * Keeps a colour and maps its hue and lightness to positions in a zoomable view. Setting a colour
 * moves the view only if the colour would lie on its edge or beyond, while a change of zoom
 * centres the view on it. Both directions of a mapping must use the same centre and scale.
 */
#include "colorcorrection/ui/wheel/wheel_color.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int maximumZoomLevel = 4;

double unit(double value) {
  return std::clamp(value, 0.0, 1.0);
}

}  // namespace

void WheelColor::setColor(const RgbDouble& color) {
  color_ = {unit(color.red), unit(color.green), unit(color.blue)};
  if (isColorOutsideView()) centreViewOnColor(color_);
}

void WheelColor::setHsl(std::optional<double> hue, std::optional<double> saturation,
                        std::optional<double> lightness) {
  const HslColor before = hsl();
  setColor(hslToRgb({unit(hue.value_or(before.hue)), unit(saturation.value_or(before.saturation)),
                     unit(lightness.value_or(before.lightness))}));
}

bool WheelColor::isColorOutsideView() const {
  // Positions come clamped to 0 to 1, so a colour beyond the view shows up as exactly 0 or 1.
  const auto isOutside = [](double position) { return position <= 0 || position >= 1; };
  return isOutside(hueToFieldX(hsl().hue)) || isOutside(lightnessToBar(hsl().lightness));
}

void WheelColor::zoomTo(int level) {
  if (level < 0 || level > maximumZoomLevel) return;
  zoomLevel_ = level;
  centreViewOnColor(color_);
}

double WheelColor::getZoomScale() const {
  return std::pow(std::numbers::sqrt2, zoomLevel_);
}

void WheelColor::centreViewOnColor(const RgbDouble& color) {
  const HslColor centre = colorToHueSaturation(color);
  const double reach = 0.5 / getZoomScale();
  hueCentre_ = centre.hue;
  // At scale 4 reach is 0.125, so the centre stays from 0.125 to 0.875 and the bar never runs past
  // black or white.
  lightnessCentre_ = std::clamp(centre.lightness, reach, 1 - reach);
}

double WheelColor::fieldXToHue(double position) const {
  const double hue = (position - 0.5) / getZoomScale() + hueCentre_;
  return hue == 1 ? hue : hue - std::floor(hue);
}

double WheelColor::hueToFieldX(double hue) const {
  // The remainder takes the shorter way round: from 0.9 to 0.05 is 0.15, not -0.85.
  return unit(std::remainder(hue - hueCentre_, 1) * getZoomScale() + 0.5);
}

double WheelColor::barToLightness(double position) const {
  return unit((position - 0.5) / getZoomScale() + lightnessCentre_);
}

double WheelColor::lightnessToBar(double lightness) const {
  return unit((lightness - lightnessCentre_) * getZoomScale() + 0.5);
}
