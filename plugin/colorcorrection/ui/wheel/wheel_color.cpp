#include "colorcorrection/ui/wheel/wheel_color.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int maximumZoomLevel = 4;
/// A colour that the bounds cut off comes to rest within this many rounds.
constexpr int settlingRounds = 10;

double unit(double value) {
  return std::clamp(value, 0.0, 1.0);
}

RgbDouble clamped(const RgbDouble& color, const RgbDouble& lower, const RgbDouble& upper) {
  return {std::clamp(color.red, lower.red, upper.red), std::clamp(color.green, lower.green, upper.green),
          std::clamp(color.blue, lower.blue, upper.blue)};
}

}  // namespace

void WheelColor::setColor(const RgbDouble& color) {
  color_ = color;
  clampColorToBounds();
}

void WheelColor::setHsl(std::optional<double> hue, std::optional<double> saturation,
                        std::optional<double> lightness) {
  if (!hue && !saturation && !lightness) return;
  const HslColor before = hsl();
  HslColor wanted{unit(hue.value_or(0)), unit(saturation.value_or(0)), unit(lightness.value_or(0))};
  for (int round = 0; round < settlingRounds; ++round) {
    if (!hue) wanted.hue = before.hue;
    if (!saturation) wanted.saturation = before.saturation;
    if (!lightness) wanted.lightness = before.lightness;
    setColor(hslToRgb(wanted));
    wanted = hsl();
  }
}

void WheelColor::setMinimumColor(const RgbDouble& color) {
  minimum_ = clamped(color, {}, maximum_);
  clampColorToBounds();
}

void WheelColor::setMaximumColor(const RgbDouble& color) {
  maximum_ = clamped(color, minimum_, {1, 1, 1});
  clampColorToBounds();
}

void WheelColor::clampColorToBounds() {
  color_ = clamped(color_, minimum_, maximum_);
  if (isColorOutsideView()) centreViewOnColor(color_);
}

bool WheelColor::isColorOutsideView() const {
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
  lightnessCentre_ = std::clamp(centre.lightness, reach, 1 - reach);
}

double WheelColor::fieldXToHue(double position) const {
  const double hue = (position - 0.5) / getZoomScale() + hueCentre_;
  return hue == 1 ? hue : hue - std::floor(hue);
}

double WheelColor::hueToFieldX(double hue) const {
  return unit(std::remainder(hue - hueCentre_, 1) * getZoomScale() + 0.5);
}

double WheelColor::barToLightness(double position) const {
  return unit((position - 0.5) / getZoomScale() + lightnessCentre_);
}

double WheelColor::lightnessToBar(double lightness) const {
  return unit((lightness - lightnessCentre_) * getZoomScale() + 0.5);
}
