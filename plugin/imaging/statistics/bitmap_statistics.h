#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/frame_outline.h"

// Measurements on bitmaps with 24 or 32 bits; others count as empty.

/// The pixels to measure: a rectangle, clipped to the bitmap, and the part of it inside a turned frame.
struct MeasuredArea {
  Rect rect;
  const FrameOutline* outline = nullptr;
};

/// Shrinks a rectangle by `percent` of its size, half on each side; more than 80 counts as 80.
Rect shrinkByBorder(const Rect& rect, int percent);

/// The brightness of a colour, on a scale of 16 bits.
using GreyValue16 = std::function<int(int red, int green, int blue)>;

struct DibHistograms {
  using Counts = std::array<std::uint32_t, 256>;
  Counts red{}, green{}, blue{}, luminance{}, average{};
};

/// Adds the pixels to the histograms. `invert` reads a negative.
void buildDibHistograms(const Bitmap& bitmap, const MeasuredArea& area, bool invert,
                        const GreyValue16& greyValue, DibHistograms& histograms);

struct SaturationHistograms {
  enum Class { red, yellow, green, cyan, blue, magenta };

  explicit SaturationHistograms(int bins) {
    for (auto& counts : histograms) counts.resize(std::size_t(bins));
  }

  std::array<std::uint32_t, 6> classCounts{};
  std::array<std::vector<std::uint32_t>, 6> histograms;
};

/// Adds the pixels whose mean lies between the two limits, by their saturation. Without `byHue` all go into
/// the first class.
void buildSaturationHistograms(const Bitmap& bitmap, const MeasuredArea& area, bool byHue, int lowestMean,
                               int highestMean, SaturationHistograms& histograms);

/// The smallest or largest sum of red, green and blue; 765 or 0 without pixels.
int findDibExtremeSum(const Bitmap& bitmap, const MeasuredArea& area, bool lightest);

struct DibPixel {
  RgbColor color;
  Point position;
  bool operator==(const DibPixel&) const = default;
};

/// The last pixel with exactly this sum of red, green and blue.
std::optional<DibPixel> findDibPixelBySum(const Bitmap& bitmap, const MeasuredArea& area, int sum);

/// Paints all pixels with this sum white or black, so that they stand out.
void markDibPixelsBySum(Bitmap& bitmap, const MeasuredArea& area, int sum);
