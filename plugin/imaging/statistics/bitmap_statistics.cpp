/*
 * Measures the colours of a bitmap inside a rectangle and, where given, a turned frame. One pixel
 * walk serves all the measurements, and they differ only in what they do with a visited pixel.
 * Histograms are added to, not reset, so a caller can gather several areas. The search by sum
 * works in two steps: one pass finds the extreme sum, and a later one locates or paints the pixels
 * that have it.
 */
#include "imaging/statistics/bitmap_statistics.h"

#include <algorithm>
#include <cmath>

namespace {

/// Calls `visit(x, y, red, green, blue)` for every measured pixel, row by row.
template <class Visit>
void forEachPixel(const Bitmap& bitmap, const MeasuredArea& area, bool invert, const Visit& visit) {
  if (!bitmap.hasColor()) return;
  // For a byte, XOR with 255 equals 255 minus the value: 10 becomes 245.
  const int mask = invert ? 255 : 0;
  const Rect rect = clipRectTo(area.rect, bitmap.bounds());
  for (int y = rect.top; y < rect.bottom; ++y) {
    const RowSpan span = spanInside(rect, y, area.outline);
    for (int x = span.first; x < span.last; ++x) {
      const std::uint8_t* pixel = bitmap.pixel(x, y);
      visit(x, y, pixel[0] ^ mask, pixel[1] ^ mask, pixel[2] ^ mask);
    }
  }
}

int hueClass(int red, int green, int blue) {
  const int sum = red + green + blue;
  const int largest = std::max({red, green, blue}), smallest = std::min({red, green, blue});
  // True when the middle channel lies below the midpoint of the other two, so that one channel
  // stands out: 200, 50, 40 gives 720 > 580 and red. With 200, 190, 40 it is 720 against 860, so
  // the lack of blue decides and gives yellow. Greys fall through and count as cyan.
  if (3 * (largest + smallest) > 2 * sum) {
    return largest == red     ? SaturationHistograms::red
           : largest == green ? SaturationHistograms::green
                              : SaturationHistograms::blue;
  }
  return smallest == red     ? SaturationHistograms::cyan
         : smallest == green ? SaturationHistograms::magenta
                             : SaturationHistograms::yellow;
}

}  // namespace

Rect shrinkByBorder(const Rect& rect, int percent) {
  const int border = std::clamp(percent, 0, 80);
  // Divides by 200 because the border is taken off on both sides: 10 percent of a width of 200
  // takes 10 from each and leaves 180.
  return insetRect(rect, rectWidth(rect) * border / 200, rectHeight(rect) * border / 200);
}

void buildDibHistograms(const Bitmap& bitmap, const MeasuredArea& area, bool invert,
                        const GreyValue16& greyValue, DibHistograms& histograms) {
  // Spreads 8-bit values over the low bits, so that the grey conversion leaves no empty levels.
  int spread = 15;
  forEachPixel(bitmap, area, invert, [&](int, int, int red, int green, int blue) {
    // Equals value * 256 + spread * 16. Over 16 pixels, 100 runs from 25840 down to 25600, and 255
    // reaches 65520 at most.
    const auto widened = [&](int value) { return (value * 16 + spread) * 16; };
    ++histograms.red[std::size_t(red)];
    ++histograms.green[std::size_t(green)];
    ++histograms.blue[std::size_t(blue)];
    ++histograms.average[std::size_t(red + green + blue) / 3];
    ++histograms.luminance[std::size_t(greyValue(widened(red), widened(green), widened(blue)) / 256)];
    spread = spread == 0 ? 15 : spread - 1;
  });
}

void buildSaturationHistograms(const Bitmap& bitmap, const MeasuredArea& area, bool byHue, int lowestMean,
                               int highestMean, SaturationHistograms& histograms) {
  const int bins = int(histograms.histograms[0].size());
  forEachPixel(bitmap, area, false, [&](int, int, int red, int green, int blue) {
    const int sum = red + green + blue;
    // Compares sums with three times the limits, so no mean is rounded: for a lowest mean of 10, a
    // sum of 29 is out and 30 is in.
    if (sum < 3 * lowestMean || sum > 3 * highestMean) return;
    // Three times the distance from the mean, squared, which stays in whole numbers. Greys give 0;
    // pure red gives a root of about 624.6 and, with 256 bins, bin 208.
    const auto square = [&](int value) { return (3 * value - sum) * (3 * value - sum); };
    const double spread = std::sqrt(double(square(red) + square(green) + square(blue)));
    const int bin = std::min(int(spread * bins / 768), bins - 1);
    const auto hue = std::size_t(byHue ? hueClass(red, green, blue) : 0);
    ++histograms.classCounts[hue];
    ++histograms.histograms[hue][std::size_t(bin)];
  });
}

int findDibExtremeSum(const Bitmap& bitmap, const MeasuredArea& area, bool lightest) {
  // Starts at the opposite end of the scale, 765 being 3 * 255, so the first pixel can only
  // improve it.
  int extreme = lightest ? 0 : 765;
  forEachPixel(bitmap, area, false, [&](int, int, int red, int green, int blue) {
    const int sum = red + green + blue;
    extreme = lightest ? std::max(extreme, sum) : std::min(extreme, sum);
  });
  return extreme;
}

std::optional<DibPixel> findDibPixelBySum(const Bitmap& bitmap, const MeasuredArea& area, int sum) {
  std::optional<DibPixel> found;
  forEachPixel(bitmap, area, false, [&](int x, int y, int red, int green, int blue) {
    if (red + green + blue == sum) found = DibPixel{bitmap.color(x, y), {x, y}};
  });
  return found;
}

void markDibPixelsBySum(Bitmap& bitmap, const MeasuredArea& area, int sum) {
  // Dark sums up to 381 turn white, others black. The marks replace the pixels, so measurements
  // made afterwards see them.
  const std::uint8_t mark = sum < 382 ? 255 : 0;
  forEachPixel(bitmap, area, false, [&](int x, int y, int red, int green, int blue) {
    // Writes three bytes, which leaves the fourth of a 32-bit pixel alone.
    if (red + green + blue == sum) std::fill_n(bitmap.pixel(x, y), 3, mark);
  });
}
