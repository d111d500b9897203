/*
 * Takes measurements from the preview pictures instead of the full image: histograms, the darkest
 * and brightest colour, and the average around a point. An area given in image coordinates is
 * first mapped to a clipped rectangle on the small or the large preview, whichever suits its size,
 * and a visitor then walks over its pixels. The film base needs no picture, as it is computed from
 * extremes already measured.
 */
#include "imaging/statistics/preview_measurements.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int levels = 65536, top = levels - 1;
constexpr std::int64_t fewPixels = 10000;

/// A rectangle of one of the preview's line-planar pictures, and where the picture lies.
struct MeasuredPixels {
  // A view into the preview's memory, so the pictures must outlive this object.
  ImageView<const std::uint16_t> picture;
  PreviewGeometry geometry;
  Rect rect;

  bool isEmpty() const { return rectWidth(rect) <= 0 || rectHeight(rect) <= 0; }
  Rgb16 at(int x, int y) const {
    const std::uint16_t* red = picture.row(y).data() + x;
    // The three planes of a row follow one another, so green and blue lie one and two widths
    // behind red.
    return {red[0], red[picture.width], red[2 * picture.width]};
  }
  template <class Visit>
  void forEach(const Visit& visit) const {
    for (int y = rect.top; y < rect.bottom; ++y)
      for (int x = rect.left; x < rect.right; ++x) visit(at(x, y));
  }
};

MeasuredPixels pixelsOf(const PreviewPictures& pictures, const DoubleRect& area) {
  const auto& picture = useLargePreviewForArea(pictures, area) ? pictures.largeSource : pictures.source;
  // Nothing to measure then: the callers' loops visit no pixel and their results stay empty.
  if (!picture) return {};
  PreviewGeometry geometry = pictures.geometry;
  // The area becomes the whole of the chosen picture, so the same mapping serves the small and the
  // large one.
  geometry.area = {0, 0, picture->width(), picture->rows()};
  return {picture->view(), geometry,
          clipRectTo(imageRectToPreviewRect(area, geometry, Oriented::no), geometry.area)};
}

/// What a channel's samples count as in a histogram, from 0 to 1.
std::vector<double> histogramLevels(std::size_t channel, const FrameHistogramOptions& options) {
  double low = 0, high = top;
  // A range that is empty or reversed is ignored in favour of the full scale, which also avoids
  // dividing by 0.
  if (options.stretch && options.stretch->high[channel] > options.stretch->low[channel])
    low = options.stretch->low[channel], high = options.stretch->high[channel];
  std::vector<double> values(levels);
  for (int sample = 0; sample < levels; ++sample) {
    // With a range from 1000 to 3000, 2000 gives 0.5, and samples outside it give 0 or 1. A
    // positive gamma keeps the level between 0 and 1, as the bins require; a gamma of 2 turns 0.25
    // into 0.5.
    const double value = std::clamp((sample - low) / (high - low), 0.0, 1.0);
    values[sample] = options.gamma == 1 ? value : std::pow(value, 1 / options.gamma);
  }
  return values;
}

}  // namespace

bool useLargePreviewForArea(const PreviewPictures& pictures, const DoubleRect& area) {
  if (!pictures.largeSource || pictures.geometry.isZoomed) return false;
  const Rect rect = imageRectToPreviewRect(area, pictures.geometry, Oriented::no);
  // An area of 99 by 100 pixels on the small preview goes to the large one, 100 by 100 doesn't.
  // The product is 64 bits wide so that it can't overflow.
  return std::int64_t(rectWidth(rect)) * rectHeight(rect) < fewPixels;
}

std::optional<std::array<LevelRange, 4>> measureFilmBase(const SampleRange& extremes, int filterColor,
                                                         double gamma) {
  constexpr double smallestGamma = 0.1;
  std::array<LevelRange, 4> ranges;
  for (std::size_t channel = 0; channel < 3; ++channel)
    ranges[channel + 1] = {float(extremes.low[channel]) / top, float(extremes.high[channel]) / top};
  // One filter colour makes its channel the overall range at index 0, and gamma isn't looked at.
  if (filterColor >= 1 && filterColor <= 3) {
    ranges[0] = ranges[filterColor];
    return ranges;
  }
  if (gamma <= smallestGamma) return std::nullopt;
  // Averages the gamma-encoded values and converts the mean back: at gamma 2, the samples 0, 0 and
  // 65535 give a third, squared about 0.11.
  const auto mean = [gamma](const Rgb16& color) {
    double sum = 0;
    for (const double sample : color) sum += std::pow(sample / top, 1 / gamma);
    return float(std::pow(sum / 3, gamma));
  };
  ranges[0] = {mean(extremes.low), mean(extremes.high)};
  return ranges;
}

FrameHistograms buildFrameHistograms(const PreviewPictures& pictures, const DoubleRect& area,
                                     const FrameHistogramOptions& options) {
  FrameHistograms histograms;
  if (options.bins < 1) return histograms;
  histograms.counts.fill(std::vector<std::uint32_t>(options.bins));
  // The levels are computed once for all 65536 sample values, so a pixel costs only lookups and no
  // power function.
  const std::array values{histogramLevels(0, options), histogramLevels(1, options),
                          histogramLevels(2, options)};
  const auto count = [&, last = options.bins - 1](std::size_t channel, double value) {
    // Rounds to the nearest bin: with 256 bins, 0.5 gives 127.5 + 0.5 = 128, or 127 when reversed.
    // A level of 1 gives 255, the last one.
    const int bin = int(value * last + 0.5);
    ++histograms.counts[channel][options.reversed ? last - bin : bin];
  };
  pixelsOf(pictures, area).forEach([&](const Rgb16& color) {
    double sum = 0;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      count(channel + 1, values[channel][color[channel]]);
      sum += values[channel][color[channel]];
    }
    // Index 0 counts the mean of the three levels, after stretch and gamma.
    count(0, sum / 3);
    ++histograms.pixels;
  });
  return histograms;
}

std::optional<DarkestAndBrightest> findDarkestAndBrightest(const PreviewPictures& pictures,
                                                           const DoubleRect& area,
                                                           const SampleRange& limits) {
  std::optional<DarkestAndBrightest> found;
  double lowest = 0, highest = 0;
  pixelsOf(pictures, area).forEach([&](const Rgb16& color) {
    double sum = 0;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      const int low = limits.low[channel], high = limits.high[channel];
      // Leaves only this pixel and goes on with the next; one channel outside the limits is
      // enough.
      if (color[channel] < low || color[channel] > high) return;
      // Adds the place between the limits, from 0 to 1, so channels with different ranges weigh
      // the same. A channel whose limits coincide adds nothing.
      if (high > low) sum += double(color[channel] - low) / (high - low);
    }
    // The commas keep both assignments under the condition. The first accepted pixel sets both
    // ends, and later ones must be strictly darker or brighter, so the first of equals stays.
    if (!found) found = {color, color}, lowest = highest = sum;
    if (sum < lowest) found->darkest = color, lowest = sum;
    if (sum > highest) found->brightest = color, highest = sum;
  });
  return found;
}

std::optional<Rgb16> averagePreviewColorAt(const PreviewPictures& pictures, Point position, int radius) {
  if (!pictures.source) return std::nullopt;
  const MeasuredPixels pixels{pictures.source->view(), pictures.geometry,
                              squareOnPicture(position, radius, pictures.geometry)};
  // Has to come before the division by the number of pixels.
  if (pixels.isEmpty()) return std::nullopt;
  std::array<std::int64_t, 3> sums{};
  pixels.forEach([&](const Rgb16& color) {
    for (std::size_t channel = 0; channel < 3; ++channel) sums[channel] += color[channel];
  });
  const std::int64_t count = std::int64_t(rectWidth(pixels.rect)) * rectHeight(pixels.rect);
  Rgb16 mean;
  std::ranges::transform(sums, mean.begin(),
                         [count](std::int64_t sum) { return std::uint16_t((sum + count / 2) / count); });
  return mean;
}
