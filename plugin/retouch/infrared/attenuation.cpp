/*
 * Finds a new colour for each covered pixel listed in ClearFilmLevels, or hands the pixel on as a
 * defect. The mean of flat surroundings is tried first, then brightening by the light that was
 * lost; after that, defects spread along the row to darker neighbours. The repairs are gathered
 * row by row, in the order of levels.covered, and a second pass writes codes and colours by the
 * same index. Rows run in parallel, and in both passes a row writes only what is its own.
 */
#include "retouch/infrared/attenuation.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "imaging/parallel_rows.h"

namespace {

constexpr double smallestVisibleGain = 1.05;

// An exponent of 1 gives an empty table, which stands for no change. With a linearGamma of 2,
// toEven_ takes 16384 to 32768 and fromEven_ takes it back.
EngineToneTable powerTable(double exponent) {
  if (exponent == 1) return {};
  constexpr int entries = 65536;
  EngineToneTable table(entries);
  for (int i = 0; i < entries; ++i) {
    // The cap matters at the top: with an exponent of 1 / 2.2 the last entry would round to 65536
    // and wrap to 0.
    table[i] =
        std::uint16_t(std::min(entries * std::pow(double(i) / entries, exponent) + 0.5, entries - 1.0));
  }
  return table;
}

template <class Sample>
int roundToSample(double value) {
  return int(std::min<double>(value + 0.5, std::numeric_limits<Sample>::max()));
}

}  // namespace

AttenuationCorrection::AttenuationCorrection(const DefectEngineTuning& tuning, const InfraredScan& scan)
    : tuning_(tuning),
      scan_(scan),
      toEven_(powerTable(1 / scan.linearGamma)),
      fromEven_(powerTable(scan.linearGamma)) {
  // Depths within the tolerance weigh 1, the next two about 0.61 and 0.14, and all deeper ones
  // keep the array's 0. That also shuts out unknownDepth, 255, as long as the tolerance is below
  // 253.
  for (int depth = 0; depth <= tuning.levelTolerance + 2; ++depth) {
    const int excess = std::max(depth - tuning.levelTolerance, 0);
    depthWeights_[depth] = std::exp(-excess * excess / 2.0);
  }
  for (int distance = 0; distance <= tuning.windowRadius(); ++distance) {
    distanceWeights_.push_back(std::exp(-distance * distance / (2 * tuning.radius * tuning.radius)));
  }
}

template <class Sample>
void AttenuationCorrection::correctInfraredAttenuation(ImageView<Sample> visible, SourceView<Sample> infrared,
                                                       const ClearFilmLevels& levels, DefectMap& map,
                                                       const Progress& progress) const {
  // All repairs are found before any is made, for they look at each other's pixels.
  std::vector<std::vector<Repair>> repairs(visible.rows);
  parallelRows(visible.rows, [&](int y) {
    progress.throwIfCancelled();
    for (const CoveredPixel& pixel : levels.covered[y]) {
      const auto mean = meanOfFlatSurroundings<Sample>(visible, levels.depths.view(), {pixel.x, y});
      // A pixel given up by brighten carries its old colour, so writing that back later changes
      // nothing.
      repairs[y].push_back(mean ? Repair{DefectCode::repaired, true, *mean}
                                : brighten<Sample>(visible, y, pixel, infrared.row(y)[pixel.x]));
    }
    growCoveredDefects(levels.covered[y], infrared.row(y), repairs[y]);
  });
  parallelRows(visible.rows, [&](int y) {
    for (std::size_t i = 0; i < repairs[y].size(); ++i) {
      const int x = levels.covered[y][i].x;
      map.view().row(y)[x] = repairs[y][i].code;
      for (int c = 0; c < visible.channels; ++c) visible.plane(y, c)[x] = Sample(repairs[y][i].color[c]);
    }
  });
}

template <class Sample>
auto AttenuationCorrection::meanOfFlatSurroundings(ImageView<const Sample> visible,
                                                   ImageView<const std::uint8_t> depths, Point pixel) const
    -> std::optional<Color> {
  const int radius = tuning_.windowRadius();
  const Rect window = clipRectTo(insetRect({pixel.x, pixel.y, pixel.x + 1, pixel.y + 1}, -radius, -radius),
                                 {0, 0, visible.width, visible.rows});
  // The spread is given in levels of 255 and scaled to the sample's depth.
  const double spread = tuning_.spread * scaledLevel<Sample>(1);
  Color mean{};
  for (int c = 0; c < visible.channels; ++c) {
    double weights = 0, sum = 0, squares = 0;
    for (int y = window.top; y < window.bottom; ++y) {
      const Sample* row = visible.plane(y, c).data();
      const std::uint8_t* depth = depths.row(y).data();
      const double rowWeight = distanceWeights_[std::abs(y - pixel.y)];
      for (int x = window.left; x < window.right; ++x) {
        const double weight = depthWeights_[depth[x]] * rowWeight * distanceWeights_[std::abs(x - pixel.x)];
        const double level = throughTable<Sample>(toEven_, row[x]);
        weights += weight, sum += weight * level, squares += weight * level * level;
      }
    }
    // No weight is left when everything in the window is too deep or was not examined.
    if (weights == 0) return std::nullopt;
    const double level = sum / weights;
    // This is the weighted variance. Levels 100 and 104 with equal weight give 10408 - 102 * 102 =
    // 4, a deviation of 2, so they pass as flat only if the spread is above 2. One uneven channel
    // is enough to refuse the mean.
    if (squares / weights - level * level >= spread * spread) return std::nullopt;
    mean[c] = throughTable<Sample>(fromEven_, roundToSample<Sample>(level));
  }
  return mean;
}

template <class Sample>
auto AttenuationCorrection::brighten(ImageView<const Sample> visible, int y, const CoveredPixel& pixel,
                                     int infrared) const -> Repair {
  Color color{}, light{};
  for (int c = 0; c < visible.channels; ++c) {
    color[c] = visible.plane(y, c)[pixel.x];
    light[c] = throughTable<Sample>(scan_.inverse[c], color[c]);
  }
  // The picture itself tells the loss more exactly, where the infrared agrees with it roughly.
  const double infraredGain = double(pixel.clearInfrared) / infrared;
  const double greenGain = double(pixel.clearGreen) / std::max(light[visible.channels / 2], 1);
  // With an infrared gain of 1.5, a green gain of 1.4 gives 0.4 / 0.5 = 0.8 and is used. A green
  // gain of 2.8 gives 3.6: such a pixel is dark in the picture itself, and the infrared decides.
  const double agreement = (greenGain - 1) / (infraredGain - 1);
  const double gain = agreement > 0.3 && agreement < 2 ? greenGain : infraredGain;
  if (gain > tuning_.contrastFactor || pixel.greenDeviation < tuning_.leastDeviation ||
      hasLostItsLight<Sample>(visible, y, pixel.x, scan_)) {
    return {DefectCode::defect, false, color};
  }
  for (int c = 0; c < visible.channels; ++c) {
    color[c] = throughTable<Sample>(scan_.forward[c], roundToSample<Sample>(light[c] * gain));
  }
  // The threshold chooses only the code; the colour is brightened either way.
  return {gain >= smallestVisibleGain ? DefectCode::repaired : DefectCode::brightened, false, color};
}

template <class Sample>
void AttenuationCorrection::growCoveredDefects(std::span<const CoveredPixel> pixels,
                                               std::span<const Sample> infrared, std::span<Repair> repairs) {
  // Pixels mended by a mean are not turned into defects, and so they also stop the spread.
  const auto spread = [&](int from, int to) {
    const bool isDeeperNeighbour =
        std::abs(pixels[to].x - pixels[from].x) == 1 && infrared[pixels[to].x] <= infrared[pixels[from].x];
    if (isDeeperNeighbour && repairs[from].code == DefectCode::defect && !repairs[to].isMean) {
      repairs[to].code = DefectCode::defect;
    }
  };
  const int count = int(pixels.size());
  // One pass each way suffices, because a defect is carried on from pixel to pixel within a pass.
  // Infrared levels 90, 80, 70 with a defect at 90 all become defects; with the defect at 70, the
  // brighter 80 stays as it is.
  for (int i = 1; i < count; ++i) spread(i - 1, i);
  for (int i = count - 1; i > 0; --i) spread(i, i - 1);
}

template void AttenuationCorrection::correctInfraredAttenuation(ImageView<std::uint8_t>,
                                                                SourceView<std::uint8_t>,
                                                                const ClearFilmLevels&, DefectMap&,
                                                                const Progress&) const;
template void AttenuationCorrection::correctInfraredAttenuation(ImageView<std::uint16_t>,
                                                                SourceView<std::uint16_t>,
                                                                const ClearFilmLevels&, DefectMap&,
                                                                const Progress&) const;
