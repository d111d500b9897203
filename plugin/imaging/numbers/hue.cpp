#include "imaging/numbers/hue.h"

#include <algorithm>

HslColor colorToHueSaturation(const RgbDouble& color, double greyHue) {
  const auto [red, green, blue] = color;
  const double largest = std::max({red, green, blue}), smallest = std::min({red, green, blue});
  const double range = largest - smallest, lightness = (largest + smallest) / 2;
  if (lightness <= 0 || range <= 0) return {greyHue, 0, lightness};

  const double saturation =
      lightness <= 0.5 ? range / (largest + smallest) : range / (2 - largest - smallest);
  const double fromRed = (largest - red) / range, fromGreen = (largest - green) / range,
               fromBlue = (largest - blue) / range;
  double sextant;
  if (red == largest) {
    sextant = green == smallest ? 5 + fromBlue : 1 - fromGreen;
  } else if (green == largest) {
    sextant = blue == smallest ? 1 + fromRed : 3 - fromBlue;
  } else {
    sextant = red == smallest ? 3 + fromGreen : 5 - fromRed;
  }
  const double hue = sextant / 6;
  return {greyHue == 0 && hue >= 1 ? hue - 1 : hue, saturation, lightness};
}

RgbDouble hslToRgb(const HslColor& color) {
  const auto [fullHue, saturation, lightness] = color;
  const double high =
      lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  if (high <= 0) return {};
  const double low = 2 * lightness - high;
  const double sextants = (fullHue >= 1 ? fullHue - 1 : fullHue) * 6;
  const int sector = int(sextants);
  const double change = (sextants - sector) * (high - low);
  const double rising = low + change, falling = high - change;
  switch (sector) {
    case 0:
      return {high, rising, low};
    case 1:
      return {falling, high, low};
    case 2:
      return {low, high, rising};
    case 3:
      return {low, falling, high};
    case 4:
      return {rising, low, high};
    default:
      return {high, low, falling};
  }
}
