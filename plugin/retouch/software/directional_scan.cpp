/*
 * Smooths the picture's luminance along each of four directions and looks for pairs of opposite
 * edges across it, so that lines keep their contrast while grain fades. The directions run one
 * after the other, share one buffer of levels and add their marks to the same map. The detection
 * setting becomes a contrast through an exponential curve, which the last two functions follow
 * forwards and backwards.
 */
#include "retouch/software/directional_scan.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "imaging/parallel_rows.h"
#include "retouch/software/edge_pairs.h"

namespace {

constexpr double lowestContrast = 0.01, contrastRange = 0.79, steepness = 5;

struct Direction {
  Point along, across;  ///< of the line that is looked for
  double stepsPerPixel;
};
// `along.y` must not be negative, since the margins of rows are computed from it without its
// absolute value. A diagonal step is 1.414 pixels long, hence 0.707 steps for a pixel.
constexpr Direction directions[] = {
    {{1, 0}, {0, 1}, 1}, {{0, 1}, {1, 0}, 1}, {{-1, 1}, {1, 1}, 0.707}, {{1, 1}, {1, -1}, 0.707}};

int smoothingRadius(const DefectRemovalSettings& settings) {
  // Sizes 1 and 2 give 1, and 12 gives 5. `buildProfileWeights` has tables for radii 1 to 5, so a
  // size above 14 would read past them.
  return settings.defectSize / 3 + 1;
}

std::vector<float> buildProfileWeights(int radius) {
  const std::vector<float> tables[] = {{1, 2, 1},
                                       {1, 2, 4, 2, 1},
                                       {2, 4, 5, 10, 5, 4, 2},
                                       {1, 2, 4, 5, 10, 5, 4, 2, 1},
                                       {1, 2, 4, 5, 6, 10, 6, 5, 4, 2, 1}};
  std::vector<float> weights = tables[radius - 1];
  const float sum = std::accumulate(weights.begin(), weights.end(), 0.0F);
  // With a sum of 1 the smoothed levels keep the scale of the luminance, and one threshold suits
  // all radii.
  for (float& weight : weights) weight /= sum;
  return weights;
}

/// The sum of three channels; a grey sample counts three times.
template <class Sample>
void fillLuminance(ImageView<const Sample> image, int y, float* luminance) {
  const Sample *red = image.plane(y, 0).data(), *green = image.plane(y, image.channels / 2).data(),
               *blue = image.plane(y, image.channels - 1).data();
  for (int x = 0; x < image.width; ++x) luminance[x] = float(red[x] + green[x] + blue[x]);
}

template <class Sample>
void smoothAlong(ImageView<const Sample> image, const Rect& area, Point along, std::span<const float> weights,
                 ImageView<std::int32_t> levels) {
  const int radius = int(weights.size()) / 2, width = rectWidth(area), margin = radius * along.y;
  parallelRowGroups(rectHeight(area), 16, [&](int first, int end) {
    // The luminance of the last rows, each in the place of its number's remainder.
    Image<float> luminance(2 * margin + 1, image.width, 1);
    const auto rowAt = [&](int y) { return luminance.view().row(y % luminance.rows()).data(); };
    std::vector<float> sums(width);
    for (int y = area.top + first, next = y - margin; y < area.top + end; ++y) {
      // The first row of a group fills the whole ring, each later one adds a single row. With a
      // margin of 2 the ring has 5 places, and row 7 replaces row 2, which is no longer needed.
      for (; next <= y + margin; ++next) fillLuminance(image, next, rowAt(next));
      std::ranges::fill(sums, 0.0F);
      for (int k = -radius; k <= radius; ++k) {
        const float weight = weights[k + radius];
        const float* row = rowAt(y + k * along.y) + area.left + k * along.x;
        for (int x = 0; x < width; ++x) sums[x] += weight * row[x];
      }
      std::ranges::transform(sums, &levels.row(y)[area.left], [](float sum) { return std::int32_t(sum); });
    }
  });
}

}  // namespace

template <class Sample>
void scanDirectionalDefects(ImageView<const Sample> image, const DefectRemovalSettings& settings,
                            DefectMap& map, const Progress& progress) {
  const int radius = smoothingRadius(settings);
  // The factor 3 matches the sum of three channels, and the shift the depth: a contrast of 17
  // becomes 51 at 8 bits and 13056 at 16.
  const int threshold = 3 * thresholdForDetection(settings.detection) << (8 * (sizeof(Sample) - 1));
  const std::vector<float> weights = buildProfileWeights(radius);
  Image<std::int32_t> levels(image.rows, image.width, 1);
  for (const auto& [along, across, stepsPerPixel] : directions) {
    progress.throwIfCancelled();
    // The inset lets the smoothing read without checks at the borders. Levels outside it may stem
    // from the direction before, so the edge search gets the same area.
    const Rect area =
        insetRect({0, 0, image.width, image.rows}, radius * std::abs(along.x), radius * along.y);
    if (rectWidth(area) <= 0 || rectHeight(area) <= 0) continue;
    smoothAlong(image, area, along, weights, levels.view());
    // A size of 4 allows 4 steps along rows and columns, but 3 on the diagonals.
    const int maximumWidth = int(stepsPerPixel * settings.defectSize + 0.5);
    findEdgePairs(levels.view(), area, {across, maximumWidth, threshold, settings.defectType}, map.view());
  }
}

template void scanDirectionalDefects(ImageView<const std::uint8_t>, const DefectRemovalSettings&, DefectMap&,
                                     const Progress&);
template void scanDirectionalDefects(ImageView<const std::uint16_t>, const DefectRemovalSettings&, DefectMap&,
                                     const Progress&);

int directionalScanReach(const DefectRemovalSettings& settings) {
  // The threshold needs no factor for channels or depth here, as the range of the samples would
  // grow by the same factor. Size 4 and detection 50 give 2 + 21 rows.
  return smoothingRadius(settings) +
         edgePairReach(settings.defectSize, thresholdForDetection(settings.detection));
}

int thresholdForDetection(int detection) {
  // The share falls from 1 at detection 0 to 0 at 100. Detection 50 gives a threshold of 17, and
  // 100 gives 2, which keeps the division in `edgePairReach` away from zero.
  const double share = std::expm1(steepness * (1 - detection / 100.0)) / std::expm1(steepness);
  return int(255 * (lowestContrast + contrastRange * share));
}

int detectionForThreshold(int threshold) {
  // Thresholds beyond the ends of the curve are clamped, so that the logarithm stays within its
  // range and the result between 1 and 100.
  const double share = std::clamp((threshold / 255.0 - lowestContrast) / contrastRange, 0.0, 1.0);
  return std::max(int((1 - std::log1p(std::expm1(steepness) * share) / steepness) * 100), 1);
}
