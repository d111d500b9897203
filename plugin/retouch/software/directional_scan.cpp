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
constexpr Direction directions[] = {
    {{1, 0}, {0, 1}, 1}, {{0, 1}, {1, 0}, 1}, {{-1, 1}, {1, 1}, 0.707}, {{1, 1}, {1, -1}, 0.707}};

int smoothingRadius(const DefectRemovalSettings& settings) {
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
  for (float& weight : weights) weight /= sum;
  return weights;
}

/// The sum of three channels; a grey sample counts three times.
template <class Sample>
Image<float> luminanceOf(ImageView<const Sample> image) {
  Image<float> luminance(image.rows, image.width, 1);
  parallelRows(image.rows, [&](int y) {
    const Sample *red = image.plane(y, 0).data(), *green = image.plane(y, image.channels / 2).data(),
                 *blue = image.plane(y, image.channels - 1).data();
    float* row = luminance.view().row(y).data();
    for (int x = 0; x < image.width; ++x) row[x] = float(red[x] + green[x] + blue[x]);
  });
  return luminance;
}

void smoothAlong(ImageView<const float> luminance, const Rect& area, Point along,
                 std::span<const float> weights, ImageView<std::int32_t> levels) {
  const int radius = int(weights.size()) / 2, width = rectWidth(area);
  parallelRowGroups(rectHeight(area), 8, [&](int first, int end) {
    std::vector<float> sums(width);
    for (int y = area.top + first; y < area.top + end; ++y) {
      std::ranges::fill(sums, 0.0F);
      for (int k = -radius; k <= radius; ++k) {
        const float weight = weights[k + radius];
        const float* row = &luminance.row(y + k * along.y)[area.left + k * along.x];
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
  const int threshold = 3 * thresholdForDetection(settings.detection) << (8 * (sizeof(Sample) - 1));
  const std::vector<float> weights = buildProfileWeights(radius);
  const Image<float> luminance = luminanceOf(image);
  Image<std::int32_t> levels(image.rows, image.width, 1);
  for (const auto& [along, across, stepsPerPixel] : directions) {
    progress.throwIfCancelled();
    const Rect area =
        insetRect({0, 0, image.width, image.rows}, radius * std::abs(along.x), radius * along.y);
    if (rectWidth(area) <= 0 || rectHeight(area) <= 0) continue;
    smoothAlong(luminance.view(), area, along, weights, levels.view());
    const int maximumWidth = int(stepsPerPixel * settings.defectSize + 0.5);
    findEdgePairs(levels.view(), area, {across, maximumWidth, threshold, settings.defectType}, map.view());
  }
}

template void scanDirectionalDefects(ImageView<const std::uint8_t>, const DefectRemovalSettings&, DefectMap&,
                                     const Progress&);
template void scanDirectionalDefects(ImageView<const std::uint16_t>, const DefectRemovalSettings&, DefectMap&,
                                     const Progress&);

int directionalScanReach(const DefectRemovalSettings& settings) {
  return smoothingRadius(settings) +
         edgePairReach(settings.defectSize, thresholdForDetection(settings.detection));
}

int thresholdForDetection(int detection) {
  const double share = std::expm1(steepness * (1 - detection / 100.0)) / std::expm1(steepness);
  return int(255 * (lowestContrast + contrastRange * share));
}

int detectionForThreshold(int threshold) {
  const double share = std::clamp((threshold / 255.0 - lowestContrast) / contrastRange, 0.0, 1.0);
  return std::max(int((1 - std::log1p(std::expm1(steepness) * share) / steepness) * 100), 1);
}
