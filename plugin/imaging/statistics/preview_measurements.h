#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "imaging/preview_pictures.h"

// Measurements of the preview's 16-bit samples, as the file has them. Areas are in image units; a small one
// is measured in `largeSource` when there is that. Each gives nothing when there is no pixel to measure.

using Rgb16 = std::array<std::uint16_t, 3>;

/// Tells whether there is a large picture and the area is too small in the usual one.
bool useLargePreviewForArea(const PreviewPictures& pictures, const DoubleRect& area);

/// A frame's `frameRect` and `rotationAngle`.
struct TurnedArea {
  DoubleRect rect;
  double angle = 0;
};

struct SampleRange {
  Rgb16 low{}, high{};
  bool operator==(const SampleRange&) const = default;
};

/// Both ends run from 0 to 1.
struct LevelRange {
  float low = 0, high = 0;
};
/// The range of a film for master, red, green and blue. The master is the channel `filterColor` (1 to 3), or
/// for 0 the mean of all in the encoding of `gamma`. It gives nothing when that is no gamma.
std::optional<std::array<LevelRange, 4>> measureFilmBase(const SampleRange& extremes, int filterColor,
                                                         double gamma);

struct FrameHistogramOptions {
  int bins = 256;
  double gamma = 1;       ///< the samples are encoded with it first
  bool reversed = false;  ///< the first bin is the brightest
  /// Spreads this range of each channel over all bins.
  std::optional<SampleRange> stretch{};
};
struct FrameHistograms {
  std::array<std::vector<std::uint32_t>, 4> counts;  ///< master, red, green, blue
  std::int64_t pixels = 0;
};
FrameHistograms buildFrameHistograms(const PreviewPictures& pictures, const DoubleRect& area,
                                     const FrameHistogramOptions& options);

struct DarkestAndBrightest {
  Rgb16 darkest{}, brightest{};
};
/// Among the pixels within the limits, by the mean of their channels on the scale from limit to limit.
std::optional<DarkestAndBrightest> findDarkestAndBrightest(const PreviewPictures& pictures,
                                                           const DoubleRect& area,
                                                           const SampleRange& limits = {
                                                               {0, 0, 0}, {65535, 65535, 65535}});

/// The mean of the square around a preview pixel as the user sees it.
std::optional<Rgb16> averagePreviewColorAt(const PreviewPictures& pictures, Point position, int radius);
