/*
 * Smooths noise in a block of 16-bit pixels while keeping edges, with separate strengths for
 * colour and lightness. The block is loaded into float rows with spare columns at the sides and
 * converted to L*a*b*. Colours are averaged first, over the columns and then over the rows; after
 * that lightness is moved towards its neighbours, and the finished rows are converted back. A
 * neighbour counts by its distance and only while its value is similar, so pixels across an edge
 * drop out. The inner loops handle eight pixels at once and rely on the padding of `FloatRows`.
 */
#include "sharpen/noise_filter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "sharpen/float_rows.h"

namespace {

/// Neighbouring values that are worked on side by side.
using Lanes = float __attribute__((vector_size(32), aligned(alignof(float)), may_alias));
constexpr int noiseLanes = sizeof(Lanes) / sizeof(float);
static_assert(FloatRows::lanes % noiseLanes == 0);

// The type asks only for the alignment of a float, so `values` may point at any column, as the
// shifted neighbours need.
const Lanes& lanesAt(const float* values) {
  return *reinterpret_cast<const Lanes*>(values);
}
Lanes& lanesAt(float* values) {
  return *reinterpret_cast<Lanes*>(values);
}

/// Neighbours count by a Gaussian of their distance, and only while they differ by less than `range`.
struct Neighbourhood {
  int radius, step;
  float range;
  std::vector<float> weights;  // by distance

  Neighbourhood(int reach, double sigma, double scale, double largestDifference)
      : step(std::max(1, int(scale + 0.5))), range(float(largestDifference)) {
    // Rounded down to a multiple of `step`, so that loops from -radius to radius hit offset 0.
    // With reach 21 and step 2 the radius is 20; starting at -21 would skip the pixel itself.
    radius = reach / step * step;
    for (int distance = 0; distance <= radius; ++distance)
      weights.push_back(float(std::exp(-distance * distance / (2 * sigma * sigma))));
  }
  float weight(int offset) const { return weights[std::abs(offset)]; }
};

// At scale 1 sigma is 7 and the reach 14. An amount of 40 with noise factor 1 gives a range of 10;
// a noise factor of 8 doubles it. An amount of 0 gives range 0, which switches the pass off.
Neighbourhood colorNeighbourhood(const NoiseFilterSettings& settings) {
  const double sigma = 7 * settings.scale;
  return {int(2 * sigma), sigma, settings.scale,
          0.25 * settings.chromaAmount * std::cbrt(settings.noiseFactor)};
}

Neighbourhood lightnessNeighbourhood(const NoiseFilterSettings& settings) {
  const double sigma = 2 * settings.scale;
  return {int(2 * sigma + 0.5), sigma, settings.scale,
          0.04 * settings.lightnessAmount * std::cbrt(settings.noiseFactor)};
}

/// Pixels side by side in a row.
struct LabPixels {
  const float *lightness, *a, *b;
};

struct Neighbour {
  // Already shifted by the neighbour's offset, so index x means the neighbour of pixel x.
  LabPixels pixels;
  float weight;
};

/// Averages the colours of the neighbours of `count` pixels.
BL_ROW_KERNEL void smoothColors(const LabPixels& own, const std::vector<Neighbour>& neighbours, float range,
                                int count, float* outA, float* outB) {
  const float limit = range * range;
  // Works in whole groups, so the buffers must have room for `count` rounded up to a multiple of
  // eight.
  for (int x = 0; x < count; x += noiseLanes) {
    const Lanes ownA = lanesAt(own.a + x), ownB = lanesAt(own.b + x);
    Lanes weights{}, sumsA{}, sumsB{};
    for (const auto& [pixels, weight] : neighbours) {
      const Lanes a = lanesAt(pixels.a + x), b = lanesAt(pixels.b + x);
      // Lightness is part of the difference although it isn't changed here; that stops colours
      // from running across an edge in brightness.
      const Lanes lightness = lanesAt(pixels.lightness + x) - lanesAt(own.lightness + x);
      const Lanes difference = lightness * lightness + (a - ownA) * (a - ownA) + (b - ownB) * (b - ownB);
      const Lanes counted = difference < limit ? weight + Lanes{} : Lanes{};
      weights += counted;
      sumsA += counted * a;
      sumsB += counted * b;
    }
    // The weights can't be 0: the pixel is among its own neighbours with difference 0 and weight
    // 1. This needs a range above 0.
    lanesAt(outA + x) = sumsA / weights;
    lanesAt(outB + x) = sumsB / weights;
  }
}

/// Moves the lightness of pixels towards that of their neighbours; similar ones count more.
BL_ROW_KERNEL void smoothLightness(const float* own, const std::vector<Neighbour>& neighbours, float range,
                                   int count, float* out) {
  const float limit = range * range;
  for (int x = 0; x < count; x += noiseLanes) {
    const Lanes lightness = lanesAt(own + x);
    Lanes weights{}, sums{};
    for (const auto& [pixels, weight] : neighbours) {
      const Lanes difference = lanesAt(pixels.lightness + x) - lightness;
      // Falls from 1 for equal values through 0.75 at half the range to 0 at the full range.
      const Lanes closeness = 1 - difference * difference / limit;
      const Lanes counted = closeness > 0 ? closeness * weight : Lanes{};
      weights += counted;
      sums += counted * difference;
    }
    // Goes four fifths of the way: a mean difference of 1 moves the pixel by 0.8.
    lanesAt(out + x) = lightness + 0.8f * (sums / weights);
  }
}

/// The block in L*a*b*, and which of its pixels are filtered.
struct LabBlock {
  ImageView<float> rows;
  int firstRow, rowCount;
  int firstColumn, columnCount;

  LabPixels pixels(int y) const {
    // Beyond the top and bottom of the block its outermost row is repeated.
    const int row = std::clamp(y, 0, rows.rows - 1);
    return {rows.plane(row, 0).data(), rows.plane(row, 1).data(), rows.plane(row, 2).data()};
  }
};

LabPixels shifted(const LabPixels& pixels, int x) {
  return {pixels.lightness + x, pixels.a + x, pixels.b + x};
}

/// First over the columns, then over the rows.
void smoothColors(const LabBlock& block, const Neighbourhood& area) {
  // Takes the full width with the side columns, since the second pass looks for neighbours there.
  FloatRows smoothed(0, block.rows.width, 2, block.rowCount);
  const ImageView<float> colors = smoothed.view();
  parallelRows(block.rowCount, [&](int row) {
    const int y = block.firstRow + row;
    std::vector<Neighbour> neighbours;
    for (int dy = -area.radius; dy <= area.radius; dy += area.step)
      neighbours.push_back({block.pixels(y + dy), area.weight(dy)});
    smoothColors(block.pixels(y), neighbours, area.range, block.rows.width, colors.plane(row, 0).data(),
                 colors.plane(row, 1).data());
  });
  // Can write straight into the block, because the colours it reads are those of the first pass in
  // `smoothed`.
  parallelRows(block.rowCount, [&](int row) {
    const int y = block.firstRow + row;
    const LabPixels own =
        shifted({block.pixels(y).lightness, colors.plane(row, 0).data(), colors.plane(row, 1).data()},
                block.firstColumn);
    std::vector<Neighbour> neighbours;
    for (int dx = -area.radius; dx <= area.radius; dx += area.step)
      neighbours.push_back({shifted(own, dx), area.weight(dx)});
    smoothColors(own, neighbours, area.range, block.columnCount,
                 block.rows.plane(y, 1).data() + block.firstColumn,
                 block.rows.plane(y, 2).data() + block.firstColumn);
  });
}

void smoothLightness(const LabBlock& block, const Neighbourhood& area) {
  FloatRows smoothed(0, block.columnCount, 1, block.rowCount);
  parallelRows(block.rowCount, [&](int row) {
    const int y = block.firstRow + row;
    std::vector<Neighbour> neighbours;
    for (int dy = -area.radius; dy <= area.radius; dy += area.step)
      for (int dx = -area.radius; dx <= area.radius; dx += area.step)
        neighbours.push_back(
            {shifted(block.pixels(y + dy), block.firstColumn + dx), area.weight(dy) * area.weight(dx)});
    smoothLightness(block.pixels(y).lightness + block.firstColumn, neighbours, area.range, block.columnCount,
                    smoothed.view().row(row).data());
  });
  // Copied back after the loop above, because other rows still need the unsmoothed lightness of
  // this one.
  for (int row = 0; row < block.rowCount; ++row)
    std::copy_n(smoothed.view().row(row).data(), block.columnCount,
                block.rows.plane(block.firstRow + row, 0).data() + block.firstColumn);
}

}  // namespace

// Returns false when cancelled, with `finished` untouched. `finished` may be the block's own rows,
// as the samples are copied to floats first. It must have the block's width and layout, because
// `place` is derived from the block and used for both.
bool filterBlockTwoStage16(SourceView<std::uint16_t> block, int firstRow, ImageView<std::uint16_t> finished,
                           SampleLayout layout, const NoiseFilterSettings& settings, const LabConversion& lab,
                           const LockedFlag* cancel) {
  const Neighbourhood colors = colorNeighbourhood(settings), lightness = lightnessNeighbourhood(settings);
  const bool smoothsColors = colors.range > 0, smoothsLightness = lightness.range > 0;
  if (!smoothsColors && !smoothsLightness) {
    const bool inPlace = finished.data == block.row(firstRow).data();
    for (int y = 0; y < finished.rows && !inPlace; ++y)
      std::ranges::copy(block.row(firstRow + y), finished.row(y).begin());
    return true;
  }

  const int edge = std::max(colors.radius, lightness.radius);
  FloatRows rows(edge, block.width, 3, block.rows);
  const SamplePlaces place(block, layout);
  parallelRows(block.rows, [&](int y) { rows.load(y, block.row(y).data(), place); });
  lab.rgbToLab(rows.view());

  // Rounded up to whole groups, such as 100 to 104; the extra columns lie in the padding and
  // aren't stored.
  const int columns = (block.width + noiseLanes - 1) / noiseLanes * noiseLanes;
  const LabBlock area{rows.view(), firstRow, finished.rows, edge, columns};
  const auto cancelled = [&] { return cancel && cancel->isSet(); };
  // Colours go first because they compare the unsmoothed lightness. Cancelling is noticed between
  // the passes, not within one.
  if (smoothsColors && !cancelled()) smoothColors(area, colors);
  if (smoothsLightness && !cancelled()) smoothLightness(area, lightness);
  if (cancelled()) return false;

  const ImageView<float> result = rows.view().band(firstRow, finished.rows);
  lab.labToRgb(result);
  parallelRows(finished.rows, [&](int y) {
    // The limits come before the cast, since converting a float outside the range of the integer
    // type is undefined. Fractions are cut off.
    for (int channel = 0; channel < 3; ++channel)
      for (int x = 0; x < finished.width; ++x)
        finished.row(y)[place(x, channel)] =
            std::uint16_t(std::clamp(result.plane(y, channel)[edge + x], 0.0f, 65535.0f));
  });
  return true;
}
