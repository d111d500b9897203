/*
 * Lays the infrared of a scan under an area of the visible picture and corrects it in place.
 * readInfraredUnder makes the plane with its `valid` rectangle, and the later steps change only
 * samples inside that. The plane has the coordinates of its area, so a visible view of the same
 * area takes the same x and y.
 */
#include "retouch/infrared/infrared_plane.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "imaging/parallel_rows.h"

namespace {

// Indexed by the sample itself; built at the first call for a sample type, then only read.
template <class Sample>
const std::vector<double>& cubeRoots() {
  static const std::vector<double> table = [] {
    std::vector<double> roots(std::numeric_limits<Sample>::max() + 1);
    for (std::size_t i = 0; i < roots.size(); ++i) roots[i] = std::cbrt(double(i));
    return roots;
  }();
  return table;
}

/// The samples at the edge of `valid` go on beyond it.
template <class Sample>
void smoothAlong(InfraredPlane<Sample>& plane, Point step, std::span<const double> weights) {
  constexpr double roundingNoise = 1e-6;  // would make an even area one level darker
  // The sums need the unblurred neighbours, while the loop overwrites the plane's rows.
  const Image<Sample> before = plane.samples;
  const Rect& valid = plane.valid;
  const int radius = int(weights.size()) / 2;
  parallelRows(rectHeight(valid), [&](int index) {
    const int y = valid.top + index;
    for (int x = valid.left; x < valid.right; ++x) {
      double sum = roundingNoise;
      for (int k = -radius; k <= radius; ++k) {
        const Point from = pinPointInRect({x + k * step.x, y + k * step.y}, valid);
        sum += weights[k + radius] * before.view().row(from.y)[from.x];
      }
      plane.samples.view().row(y)[x] = Sample(sum);
    }
  });
}

}  // namespace

template <class Sample>
InfraredPlane<Sample> readInfraredUnder(const ScratchPicture& infrared, const Rect& area, Point shift) {
  const RowFormat& format = infrared.format();
  // An area {0, 40, 100, 80} over 100 x 80 infrared pixels with the shift {5, -3} wants {-5, 43,
  // 95, 83}. Clipped, that is {0, 43, 95, 80}, and `valid` becomes {5, 0, 100, 37}.
  const Rect source = clipRectTo(offsetRect(area, -shift.x, -shift.y), {0, 0, format.width, format.height});
  InfraredPlane<Sample> plane{Image<Sample>(rectHeight(area), rectWidth(area), 1),
                              offsetRect(source, shift.x - area.left, shift.y - area.top)};
  // Without an overlap the clipped width can be negative, which the subspan below couldn't take.
  if (plane.isEmpty()) return plane;
  parallelRowGroups(rectHeight(source), 32, [&](int first, int end) {
    Image<Sample> row(1, format.width, 1);
    for (int y = first; y < end; ++y) {
      infrared.read(source.top + y, row.view());
      std::ranges::copy(row.view().row(0).subspan(source.left, rectWidth(source)),
                        &plane.samples.view().row(plane.valid.top + y)[plane.valid.left]);
    }
  });
  return plane;
}

template <class Sample>
void removeInfraredCrosstalk(InfraredPlane<Sample>& plane, SourceView<Sample> visible,
                             std::span<const double> crosstalk) {
  constexpr double highest = std::numeric_limits<Sample>::max();
  const double* roots = cubeRoots<Sample>().data();
  // Gives back what the subtraction takes from clear film. With the factors 0.1, 0.07 and 0.04 and
  // 255 in all samples, the root falls to 0.79 of itself, times 1.21 is 0.956, and its cube leads
  // to 223; without the gain it would be 126.
  const double gain = std::accumulate(crosstalk.begin(), crosstalk.end(), 1.0);
  parallelRows(rectHeight(plane.valid), [&](int index) {
    const int y = plane.valid.top + index;
    std::vector<double> dyes(visible.width);
    for (int c = 0; c < int(crosstalk.size()); ++c) {
      const Sample* row = visible.plane(y, std::min(c, visible.channels - 1)).data();
      const double factor = crosstalk[c];
      for (int x = 0; x < visible.width; ++x) dyes[x] += factor * roots[row[x]];
    }
    Sample* infrared = plane.samples.view().row(y).data();
    for (int x = plane.valid.left, end = plane.valid.right; x < end; ++x) {
      const double root = (roots[infrared[x]] - dyes[x]) * gain;
      // Clamped before 0.5 is added, so that the highest level can't overflow; a negative root
      // ends as 0.
      infrared[x] = Sample(std::clamp(root * root * root, 0.0, highest) + 0.5);
    }
  });
}

template <class Sample>
void smoothInfraredPlane(InfraredPlane<Sample>& plane, double spread) {
  const std::vector<double> weights = normalisedGaussian(int(std::ceil(spread)), spread);
  smoothAlong(plane, {1, 0}, weights);
  smoothAlong(plane, {0, 1}, weights);
}

std::vector<double> normalisedGaussian(int radius, double spread) {
  // At the distance `spread` a weight is exp(-4.5), about 1 percent of the middle one. `spread`
  // must be above 0, or the middle exponent is 0 / 0.
  const double sigma = spread / 3;
  std::vector<double> weights;
  for (int k = -radius; k <= radius; ++k) weights.push_back(std::exp(-k * k / (2 * sigma * sigma)));
  const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
  for (double& weight : weights) weight /= sum;
  return weights;
}

template InfraredPlane<std::uint8_t> readInfraredUnder(const ScratchPicture&, const Rect&, Point);
template InfraredPlane<std::uint16_t> readInfraredUnder(const ScratchPicture&, const Rect&, Point);
template void removeInfraredCrosstalk(InfraredPlane<std::uint8_t>&, SourceView<std::uint8_t>,
                                      std::span<const double>);
template void removeInfraredCrosstalk(InfraredPlane<std::uint16_t>&, SourceView<std::uint16_t>,
                                      std::span<const double>);
template void smoothInfraredPlane(InfraredPlane<std::uint8_t>&, double);
template void smoothInfraredPlane(InfraredPlane<std::uint16_t>&, double);
