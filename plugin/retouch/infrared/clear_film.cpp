/*
 * Decides for each clean pixel of an area whether it is darker in the infrared than the film
 * around it, and measures that film. ClearFilmSearch first sums the infrared in blocks of two by
 * two; examineRow then takes a row through ever costlier tests, from the opaque level over the
 * brightest block nearby to a count of the whole window. Pixels that pass them are described by
 * the clear blocks alone. The sums are made once, so the infrared must not change during the
 * search. Rows are examined in parallel and write only to their own row of codes, depths and
 * covered pixels.
 */
#include "retouch/infrared/clear_film.h"

#include <algorithm>
#include <cmath>

#include "imaging/parallel_rows.h"

namespace {

/// Looks at a pixel's surroundings in blocks of two by two, which evens out the grain.
template <class Sample>
class ClearFilmSearch {
 public:
  ClearFilmSearch(ImageView<const Sample> visible, const InfraredPlane<Sample>& infrared,
                  const DefectEngineTuning& tuning, const EngineToneTable& greenToLight)
      : visible_(visible),
        infrared_(infrared.samples.view()),
        valid_(infrared.valid),
        greenToLight_(greenToLight),
        radius_(tuning.windowRadius()),
        tolerance_(int(scaledLevel<Sample>(tuning.levelTolerance) / (tuning.hasStrongCrosstalk ? 1 : 2.5))),
        blockSums_(visible.rows, visible.width, 1) {
    // The last row and column begin no block. Four 16-bit samples add up to as much as 262140,
    // hence the 32-bit sums.
    parallelRows(visible.rows - 1, [&](int y) {
      const Sample *upper = infrared_.row(y).data(), *lower = infrared_.row(y + 1).data();
      std::int32_t* sums = blockSums_.view().row(y).data();
      for (int x = 0, end = visible.width - 1; x < end; ++x)
        sums[x] = upper[x] + upper[x + 1] + lower[x] + lower[x + 1];
    });
  }

  void examineRow(int y, int left, int right, std::span<DefectCode> codes, ClearFilmLevels& levels) const {
    const std::vector<std::int32_t> brightest = brightestBlocksNear(y);
    const Sample* row = infrared_.row(y).data();
    std::uint8_t* depths = levels.depths.view().row(y).data();
    for (int x = left; x < right; ++x) {
      // Pixels skipped here, and opaque ones, keep unknownDepth and so have no weight in later
      // means.
      if (codes[x] != DefectCode::clean) continue;
      const int level = row[x];
      if (level <= scaledLevel<Sample>(opaqueInfraredLevel)) {
        codes[x] = DefectCode::defect;
        continue;
      }
      depths[x] = 0;
      // The cheap test comes first and loses nothing, since its maximum covers at least the blocks
      // that standsOut would visit.
      if (brightest[x / stretch] < clearFrom(level) || !standsOut({x, y}, level)) continue;
      // Pixels are appended from left to right; growCoveredDefects relies on this order to find
      // neighbours. standsOut has made sure of a clear block, without which describeClearFilm
      // would divide by zero.
      const CoveredPixel& pixel = levels.covered[y].emplace_back(describeClearFilm({x, y}, level));
      // Brought to levels of 255: in 16 bits, clear film at 30000 over a pixel at 20000 gives
      // 10000 / 256 = 39.
      depths[x] = std::uint8_t((pixel.clearInfrared - level) / scaledLevel<Sample>(1));
    }
  }

 private:
  static constexpr int stretch = 16;

  Rect windowAround(Point pixel) const {
    // At the border of the valid infrared the window shrinks, and the count that standsOut asks
    // for shrinks with it.
    return clipRectTo(insetRect({pixel.x, pixel.y, pixel.x + 1, pixel.y + 1}, -radius_, -radius_), valid_);
  }

  template <class Use>
  void forEachBlock(const Rect& window, Use use) const {
    for (int y = window.top; y < window.bottom - 2; y += 2) {
      const std::int32_t* sums = blockSums_.view().row(y).data();
      for (int x = window.left + 1; x < window.right - 1; x += 2) use(x, y, sums[x]);
    }
  }

  // Four times the level, to compare with block sums without dividing: level 100 with tolerance 4
  // gives 416.
  int clearFrom(int level) const { return 4 * (level + tolerance_); }

  /// Gives, for each stretch of a row, the brightest block in the windows of its pixels. Most pixels have no
  /// clear block near them, and this spares them the search.
  std::vector<std::int32_t> brightestBlocksNear(int y) const {
    const int width = visible_.width;
    const Rect window = windowAround({0, y});
    std::vector<std::int32_t> columns(width), stretches;
    // Start and step are those of forEachBlock, so the same rows of blocks are seen.
    for (int from = window.top; from < window.bottom - 2; from += 2) {
      const std::int32_t* sums = blockSums_.view().row(from).data();
      for (int x = 0; x < width; ++x) columns[x] = std::max(columns[x], sums[x]);
    }
    for (int left = 0; left < width; left += stretch) {
      std::int32_t brightest = 0;
      // Reaches a radius beyond the stretch on both sides, to hold the windows of its first and
      // last pixel.
      for (int x = std::max(left - radius_, 0); x < std::min(left + stretch + radius_, width); ++x) {
        brightest = std::max(brightest, columns[x]);
      }
      stretches.push_back(brightest);
    }
    return stretches;
  }

  /// Enough of the surroundings differ from the pixel; clear blocks count twice.
  bool standsOut(Point pixel, int level) const {
    const Rect window = windowAround(pixel);
    const int clearLimit = clearFrom(level), darkLimit = 4 * (level - tolerance_);
    int clear = 0, dark = 0;
    forEachBlock(window, [&](int, int, int sum) { clear += sum >= clearLimit, dark += sum <= darkLimit; });
    // A window of 11 by 11 has 25 blocks and asks for more than 121 / 4 = 30. That takes 16 clear
    // blocks, or 6 clear ones if the other 19 are dark.
    return clear > 0 && 2 * clear + dark > rectWidth(window) * rectHeight(window) / 4;
  }

  CoveredPixel describeClearFilm(Point pixel, int level) const {
    // Squares of 16-bit levels don't fit into 32 bits. Whole numbers also keep the variance from
    // falling below 0 by rounding, which sqrt could not take.
    std::int64_t count = 0, infraredSum = 0, greenSum = 0, greenSquares = 0;
    forEachBlock(windowAround(pixel), [&](int x, int y, int sum) {
      if (sum < clearFrom(level)) return;
      const std::int64_t green = greenOfBlock(x, y);
      ++count, infraredSum += sum / 4, greenSum += green, greenSquares += green * green;
    });
    // Two blocks with green 100 and 104 give (20816 * 2 - 204 * 204) / 4 = 4, a deviation of 2.
    const double variance = double(greenSquares * count - greenSum * greenSum) / double(count * count);
    return {pixel.x, int(infraredSum / count), int(greenSum / count), int(std::sqrt(variance))};
  }

  int greenOfBlock(int x, int y) const {
    // The table is read with 16-bit levels, and only the mean goes back to the sample's depth. An
    // 8-bit 200 is looked up as 51200.
    constexpr int toSixteenBits = 256 / scaledLevel<Sample>(1);
    int sum = 0;
    for (const int row : {y, y + 1}) {
      for (const int green : visible_.plane(row, visible_.channels / 2).subspan(x, 2)) {
        sum += throughTable<std::uint16_t>(greenToLight_, green * toSixteenBits);
      }
    }
    return sum / (4 * toSixteenBits);
  }

  ImageView<const Sample> visible_, infrared_;
  Rect valid_;
  const EngineToneTable& greenToLight_;
  int radius_, tolerance_;
  Image<std::int32_t> blockSums_;  ///< of the block that begins at each pixel
};

}  // namespace

template <class Sample>
ClearFilmLevels estimateClearFilmLevels(SourceView<Sample> visible, const InfraredPlane<Sample>& infrared,
                                        const Rect& area, const DefectEngineTuning& tuning,
                                        const EngineToneTable& greenToLight, DefectMap& map,
                                        const Progress& progress) {
  const ClearFilmSearch<Sample> search(visible, infrared, tuning, greenToLight);
  ClearFilmLevels levels{{visible.rows, visible.width, 1},
                         std::vector<std::vector<CoveredPixel>>(visible.rows)};
  parallelRows(visible.rows, [&](int y) {
    progress.throwIfCancelled();
    // Rows outside the area need this too, for the means near its edge read their depths.
    std::ranges::fill(levels.depths.view().row(y), ClearFilmLevels::unknownDepth);
    if (y >= area.top && y < area.bottom)
      search.examineRow(y, area.left, area.right, map.view().row(y), levels);
  });
  return levels;
}

template ClearFilmLevels estimateClearFilmLevels(SourceView<std::uint8_t>, const InfraredPlane<std::uint8_t>&,
                                                 const Rect&, const DefectEngineTuning&,
                                                 const EngineToneTable&, DefectMap&, const Progress&);
template ClearFilmLevels estimateClearFilmLevels(SourceView<std::uint16_t>,
                                                 const InfraredPlane<std::uint16_t>&, const Rect&,
                                                 const DefectEngineTuning&, const EngineToneTable&,
                                                 DefectMap&, const Progress&);
