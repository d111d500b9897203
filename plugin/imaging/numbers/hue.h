#pragma once

/// Hue, saturation and lightness, each 0 to 1.
struct HslColor {
  double hue = 0, saturation = 0, lightness = 0;
};

struct RgbDouble {
  double red = 0, green = 0, blue = 0;
};

/// `greyHue` is the hue that greys get; red comes out as hue 0 when it is 0, and as 1 otherwise.
HslColor colorToHueSaturation(const RgbDouble& color, double greyHue = 0);

RgbDouble hslToRgb(const HslColor& color);
