#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/frame_outline.h"

// Measurements on bitmaps with 24 or 32 bits; others count as empty.

/// The pixels to measure: a rectangle, clipped to the bitmap, and the part of it inside a turned frame.
struct MeasuredArea {
  Rect rect;
  const FrameOutline* outline = nullptr;
};

/// Shrinks a rectangle by `percent` of its size, half on each side; more than 80 counts as 80.
Rect shrinkByBorder(const Rect& rect, int percent);

/// The brightness of a colour, on a scale of 8 or of 16 bits.
using GreyValue8 = std::function<int(int red, int green, int blue)>;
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

/// Mean colour of the pixels whose brightness lies in a band; black when there are none. Brightness is the
/// mean of the channels unless `greyValue` says otherwise.
RgbColor averageDibColorInBand(const Bitmap& bitmap, const MeasuredArea& area, bool invert, int lowest,
                               int highest, const GreyValue8& greyValue = {});

struct DibColorSums {
  std::uint64_t count = 0;
  std::array<std::uint64_t, 3> sums{}, squares{};  ///< red, green, blue
};

/// Sums over the pixels of a rectangle that `isInside` accepts; over all without it.
DibColorSums sumDibColorsInQuad(const Bitmap& bitmap, const Rect& rect, bool invert,
                                const std::function<bool(Point)>& isInside = {});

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

/// Mean colour of the square around a point, as far as it lies in the bitmap.
RgbColor averageDibColorAt(const Bitmap& bitmap, Point point, int radius);
