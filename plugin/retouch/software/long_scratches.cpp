/*
 * Finds faint scratches by their length. The channels are smoothed along the scratch direction and
 * summed, edge pairs across it give candidates in a map of their own, and what lies outside the
 * mask is dropped. Just those candidates that continue through enough successive lines reach the
 * caller's map, somewhat widened. Marks that this map already holds stay and do not count towards
 * a run.
 */
#include "retouch/software/long_scratches.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "imaging/parallel_rows.h"
#include "retouch/software/edge_pairs.h"

namespace {

bool isVertical(const DefectRemovalSettings& settings) {
  return settings.scratchOrientation == ScratchOrientation::vertical;
}

/// A line must be longer than what the smoothing makes of a point.
int shortestScratch(const DefectRemovalSettings& settings) {
  // With a continuity of 10, a length of 8 is raised to 12, while 11 is kept.
  return settings.scratchLength > settings.scratchContinuity ? settings.scratchLength
                                                             : settings.scratchContinuity + 2;
}

std::vector<float> gaussianLineKernel(int radius) {
  std::vector<float> weights;
  for (int k = -radius; k <= radius; ++k) {
    // The outermost weights are exp(-2), about 0.14 of the middle one. Radius 0 would divide zero
    // by zero, so it is set apart and gives the single weight 1.
    const float x = radius == 0 ? 0 : float(k) / float(radius);
    weights.push_back(std::exp(-2 * x * x));
  }
  const float sum = std::accumulate(weights.begin(), weights.end(), 0.0F);
  for (float& weight : weights) weight /= sum;
  return weights;
}

/// Adds one channel of a row, smoothed along the scratches, to `levels`. Near the edges the weights that lie
/// inside make up the whole.
template <class Sample>
void addSmoothedChannel(ImageView<const Sample> image, int y, int channel, Point along,
                        std::span<const float> weights, std::span<std::int32_t> levels) {
  const int radius = int(weights.size()) / 2;
  std::vector<float> sums(image.width), used(image.width);
  for (int k = -radius; k <= radius; ++k) {
    const int from = y + k * along.y, shift = k * along.x;
    if (from < 0 || from >= image.rows) continue;
    const float weight = weights[k + radius];
    const Sample* row = image.plane(from, channel).data();
    // The bounds keep `x + shift` inside the row; a shift wider than the row leaves nothing to do.
    for (int x = std::max(-shift, 0), end = image.width - std::max(shift, 0); x < end; ++x) {
      sums[x] += weight * float(row[x + shift]);
      used[x] += weight;
    }
  }
  // `used` is never 0, because the middle weight always lies inside. The result is added, so that
  // the calls for all channels of a row build up their sum.
  for (int x = 0; x < image.width; ++x) levels[x] += std::int32_t(sums[x] / used[x] + 0.5F);
}

/// A map as lines that follow each other along the scratches, and positions across them.
template <class Code>
struct Lines {
  ImageView<Code> map;
  bool areRows;

  int count() const { return areRows ? map.rows : map.width; }
  int positions() const { return areRows ? map.width : map.rows; }
  Code& at(int line, int position) const {
    return areRows ? map.row(line)[position] : map.row(position)[line];
  }
};

/// Marks where `flags` has `length` defects in a line, a third wider on both sides.
void markLongRuns(Lines<const DefectCode> flags, int length, Lines<DefectCode> map) {
  const int positions = flags.positions();
  std::vector<int> runs(positions), markedLines(positions);
  for (int line = 0; line < flags.count(); ++line) {
    // Each position counts the successive defects that end in this line, and a single gap starts
    // it again from 0.
    for (int i = 0; i < positions; ++i) runs[i] = flags.at(line, i) == DefectCode::defect ? runs[i] + 1 : 0;
    for (int first = 0; first < positions; ++first) {
      if (runs[first] < length) continue;
      int end = first + 1;
      while (end < positions && runs[end] >= length) ++end;
      // This is a third of the width, rounded up: 1 to 3 positions get 1 more on each side, 4 get
      // 2.
      const int more = (end - first - 1) / 3 + 1;
      for (int i = std::max(first - more, 0); i < std::min(end + more, positions); ++i) {
        for (int k = std::max(markedLines[i], line + 1 - length); k <= line; ++k)
          map.at(k, i) = DefectCode::defect;
        markedLines[i] = line + 1;
      }
      // The position at `end` is already known to be too short, so the loop may step over it.
      first = end;
    }
  }
}

}  // namespace

template <class Sample>
void detectLongScratches(ImageView<const Sample> image, Point origin, const DefectLayer& layer,
                         DefectMap& map) {
  const DefectRemovalSettings& settings = layer.settings;
  const bool vertical = isVertical(settings);
  // A length that the picture cannot hold would never be reached. With 100 rows and a continuity
  // of 10, a vertical length of 200 becomes 89.
  const int length = std::min(shortestScratch(settings),
                              (vertical ? image.rows : image.width) - settings.scratchContinuity - 1);
  if (length <= 0) return;

  const Point along = vertical ? Point{0, 1} : Point{1, 0};
  const std::vector<float> weights = gaussianLineKernel(settings.scratchContinuity);
  Image<std::int32_t> levels(image.rows, image.width, 1);
  parallelRows(image.rows, [&](int y) {
    for (int c = 0; c < image.channels; ++c)
      addSmoothedChannel(image, y, c, along, weights, levels.view().row(y));
  });

  // The step is the scratch direction with its axes swapped. The threshold grows with the number
  // of channels, since the levels are their sum: contrast 3 in three channels gives 9 at 8 bits
  // and 2304 at 16.
  const EdgePairSearch search{
      .step = {along.y, along.x},
      .maximumWidth = settings.scratchWidth,
      .threshold = image.channels * settings.scratchContrast << (8 * (sizeof(Sample) - 1)),
      .type = settings.scratchType ? DefectType::white : DefectType::black};
  DefectMap flags(image.rows, image.width, 1);
  findEdgePairs(levels.view(), {0, 0, image.width, image.rows}, search, flags.view());
  // This must come before the runs are counted, so that a scratch has its full length inside the
  // mask.
  clearOutsideMask(flags, origin, layer.mask);
  markLongRuns({flags.view(), vertical}, length, {map.view(), vertical});
}

template void detectLongScratches(ImageView<const std::uint8_t>, Point, const DefectLayer&, DefectMap&);
template void detectLongScratches(ImageView<const std::uint16_t>, Point, const DefectLayer&, DefectMap&);

int longScratchReach(const DefectRemovalSettings& settings) {
  // Rows lie along a vertical scratch, so its length and the smoothing count. For a horizontal one
  // they lie across, and the edges and the width count instead; the contrast must not be 0 there,
  // because `edgePairReach` divides by it.
  if (isVertical(settings)) return shortestScratch(settings) + settings.scratchContinuity + 1;
  return edgePairReach(settings.scratchWidth, settings.scratchContrast) + 2 * settings.scratchWidth;
}
