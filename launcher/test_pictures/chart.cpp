#include "launcher/test_pictures/chart.h"

#include <algorithm>

namespace {

constexpr int barCount = 8;

// White, yellow, cyan, green, magenta, red, blue, black.
constexpr double rgbBars[barCount][3] = {{1, 1, 1}, {1, 1, 0}, {0, 1, 1}, {0, 1, 0},
                                         {1, 0, 1}, {1, 0, 0}, {0, 0, 1}, {0, 0, 0}};
// The same colours of sRGB, for a white of 5000 K.
constexpr double labBars[barCount][3] = {{100, 0, 0},   {98, -16, 93}, {91, -51, -15}, {88, -79, 81},
                                         {60, 94, -60}, {54, 81, 70},  {30, 68, -112}, {0, 0, 0}};

double chartValue(ImageMode mode, int plane, int bar, double light) {
  switch (mode) {
    case ImageMode::bitmap:
    case ImageMode::grey:
    case ImageMode::grey16:
      return light * (barCount - 1 - bar) / (barCount - 1);
    case ImageMode::lab:
    case ImageMode::lab48:
      if (plane == 0) return light * labBars[bar][0] / 100;
      return (128 + light * labBars[bar][plane]) / 255;
    default:
      // Inks are inverted, which makes the first three the same as red, green and blue. Black isn't used.
      return plane == 3 ? 1 : light * rgbBars[bar][plane];
  }
}

}  // namespace

std::uint16_t chartSample(ImageMode mode, int plane, double x, double y) {
  const int bar = std::min(int(x * barCount), barCount - 1);
  const double light = std::min(1.0, 2 - 2 * y);
  return std::uint16_t(chartValue(mode, plane, bar, light) * 65535 + 0.5);
}
