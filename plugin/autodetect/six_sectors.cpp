/*
 * Measures how saturated each of six hues is within the frame. The preview's pixels are sorted
 * into one saturation histogram per hue, very dark and very light ones left out by their mean, and
 * each histogram is reduced to one bin number.
 */
#include "autodetect/six_sectors.h"

#include <numeric>

#include "imaging/statistics/bitmap_statistics.h"
#include "tonal/frame_place.h"

namespace {

constexpr int bins = 256, darkestMean = 32, lightestMean = 224;
/// Below this bin a pixel counts as grey.
constexpr int firstColoredBin = 8;
/// What a hue gets that the frame hardly has: at normal strength it changes nothing.
constexpr int neutralSaturation = 40;
constexpr double smallestShare = 0.01, measuredShare = 0.75;

int saturationOfSector(const std::vector<std::uint32_t>& counts, double framePixels) {
  const double colored = std::accumulate(counts.begin() + firstColoredBin, counts.end(), 0.0);
  if (colored < smallestShare * framePixels) return neutralSaturation;
  int bin = firstColoredBin;
  // Stops at the bin below or in which 75 percent of the coloured pixels lie. With 200 in bin 8,
  // 100 in bin 9 and 100 above, 300 are needed and the answer is 9.
  for (double below = counts[bin]; below < measuredShare * colored;) below += counts[++bin];
  return bin;
}

}  // namespace

std::optional<std::array<int, 6>> measureSixSectorValues(const Bitmap& preview,
                                                         const PreviewGeometry& geometry,
                                                         const FrameSettings& frame) {
  const FramePlace place(frame, geometry);
  double pixels = 0;
  // Rows are summed by their spans, so a turned frame counts without the corners of its bounding
  // rectangle.
  for (int y = place.rect.top; y < place.rect.bottom; ++y) {
    const RowSpan span = place.spanOfRow(y);
    pixels += span.last - span.first;
  }
  if (pixels == 0 || preview.isEmpty()) return std::nullopt;

  SaturationHistograms sectors(bins);
  buildSaturationHistograms(preview, {place.rect, place.outline ? &*place.outline : nullptr}, true,
                            darkestMean, lightestMean, sectors);
  std::array<int, 6> values{};
  for (std::size_t i = 0; i < values.size(); ++i)
    values[i] = saturationOfSector(sectors.histograms[i], pixels);
  return values;
}
