/*
 * Finds the line frequency of a printed halftone from a few promising tiles instead of the whole
 * picture. While the rows stream through surveyTiles, addBand sums the tones of small cells into
 * cellSums_. Afterwards detect ranks the tiles by these sums, reads the best ones back from the
 * stored picture and has findScreenPeak look at each of their channels. The peaks of a channel
 * vote on one frequency, and the lowest among the channels is the answer. The sums are complete
 * only after the last row has passed, so detect has to come after the survey.
 */
#include "sharpen/descreen/screen_detector.h"

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <numeric>

#include "imaging/parallel_rows.h"
#include "platform/geometry.h"
#include "sharpen/descreen/screen_spectrum.h"

namespace {

// tileStep has to stay a multiple of cellSide, because scoreTile turns a tile's corner into a cell
// index by plain division.
constexpr int cellSide = 20, smallestTile = 40, largestTile = 200, tileStep = 100;
constexpr std::size_t tilesAnalysed = 6;
/// Peaks that differ by less belong to the same screen.
constexpr double tolerance = 0.04;

// Both ends are lines per inch divided by pixels per inch. At 600 the range is 60 / 600 = 0.1 to
// 0.5, which means 60 to 300 lines; at 1200 the last case gives the same 60 to 300.
FrequencyRange plausibleScreens(int resolution) {
  // A coarse file is measured in its own pixels, where a slanted screen reaches into the spectrum's corners.
  // The coarsest ones often state less than they were scanned with.
  if (resolution < 600) return {resolution < 300 ? 0.1 : 60.0 / resolution, std::numbers::sqrt2 / 2};
  if (resolution <= 700) return {60.0 / resolution, 0.5};
  return resolution < 1000 ? FrequencyRange{0.06, 0.375} : FrequencyRange{0.05, 0.25};
}

/// Dots are clearest in the darker mid-tones, and missing on bare paper and in solid ink.
int scoreOfLevel(double level) {
  if (level >= 0.25 && level <= 0.5) return 3;
  if (level >= 0.15 && level <= 0.7) return 2;
  return level >= 0.05 && level <= 0.92 ? 1 : 0;
}

/// One channel after the other, from 0 to 1.
template <class Sample>
std::vector<float> readTile(const ScratchPicture& picture, Point corner, int side) {
  const int channels = picture.format().channels();
  Image<Sample> row(1, picture.format().width, channels);
  // Sorted by channel, then row, then column, so that detect can cut out a channel as one run of
  // side * side values.
  std::vector<float> tile(std::size_t(channels * side * side));
  for (int y = 0; y < side; ++y) {
    picture.read(corner.y + y, row.view());
    for (int channel = 0; channel < channels; ++channel) {
      std::ranges::transform(
          row.view().plane(0, channel).subspan(corner.x, side), &tile[(channel * side + y) * side],
          [](Sample sample) { return float(sample) / std::numeric_limits<Sample>::max(); });
    }
  }
  return tile;
}

/// The frequency that the tiles bear out most strongly.
std::optional<double> agreedFrequency(std::span<const std::optional<ScreenPeak>> peaks) {
  // Each peak in turn gathers the strengths of those within the tolerance. With 0.200 (strength
  // 0.02), 0.204 (0.03) and 0.300 (0.04), the first two reach 0.05 together and beat the single
  // stronger one; the result is their weighted mean, 0.2024.
  std::optional<double> agreed;
  double strongest = 0;
  for (const auto& candidate : peaks) {
    if (!candidate) continue;
    double support = 0, weighted = 0;
    for (const auto& peak : peaks) {
      if (!peak || std::abs(peak->frequency / candidate->frequency - 1) > tolerance) continue;
      support += peak->strength;
      weighted += peak->strength * peak->frequency;
    }
    if (support > strongest) strongest = support, agreed = weighted / support;
  }
  return agreed;
}

}  // namespace

// A small picture shrinks the tile to its shorter side. Incomplete cells at the right and bottom
// edges are dropped: a width of 1010 gives 50 cells.
ScreenDetector::ScreenDetector(const RowFormat& format)
    : format_(format),
      tileSide_(std::min({largestTile, format.width, format.height})),
      cellSums_(format.height / cellSide, format.width / cellSide, format.channels()) {}

Rows ScreenDetector::surveyTiles(Rows rows) {
  return changeRows(std::move(rows), [this](auto band, int firstRow) { addBand(band, firstRow); });
}

template <class Sample>
void ScreenDetector::addBand(ImageView<Sample> band, int firstRow) {
  // Bands needn't begin or end at a cell. Rows 30 to 54 give end = 55, firstCell = 1 and cellRows
  // = 2: ten rows go to cell row 1 and fifteen to cell row 2, whose sums the next band carries on.
  // A task owns one cell row of one channel, so no two add to the same sum.
  const int end = std::min(firstRow + band.rows, cellSums_.rows() * cellSide);
  if (end <= firstRow || cellSums_.isEmpty()) return;
  const int firstCell = firstRow / cellSide, cellRows = (end - 1) / cellSide - firstCell + 1;
  parallelRows(cellRows * band.channels, [&](int task) {
    const int cellRow = firstCell + task / band.channels, channel = task % band.channels;
    const auto sums = cellSums_.view().plane(cellRow, channel);
    for (int y = std::max(cellRow * cellSide, firstRow); y < std::min((cellRow + 1) * cellSide, end); ++y) {
      const Sample* samples = band.plane(y - firstRow, channel).data();
      for (std::uint32_t& sum : sums) {
        // Even 400 samples of 65535 make only 26,214,000, which fits 32 bits.
        sum = std::accumulate(samples, samples + cellSide, sum);
        samples += cellSide;
      }
    }
  });
}

int ScreenDetector::scoreTile(int left, int top) const {
  // The sum of an entirely white cell, 400 * 255 = 102,000 for 8 bits. A sum of 40,800 is thus
  // level 0.4 and scores 3.
  const double full = double(cellSide * cellSide) * ((1 << format_.sampleBits) - 1);
  const int cells = tileSide_ / cellSide;
  int score = 0;
  for (int row = 0; row < cells; ++row) {
    for (int channel = 0; channel < cellSums_.channels(); ++channel) {
      const auto sums = cellSums_.view().plane(top / cellSide + row, channel);
      for (std::uint32_t sum : sums.subspan(left / cellSide, cells)) score += scoreOfLevel(sum / full);
    }
  }
  return score;
}

/// They don't overlap, so that one misleading spot can't outvote the others.
std::vector<ScreenDetector::Tile> ScreenDetector::pickBestTiles() const {
  // tileSide_ is never larger than the picture, so there is at least one tile. A width of 1000
  // with tiles of 200 gives 800 / 100 + 1 = 9 positions.
  const int across = (format_.width - tileSide_) / tileStep + 1;
  const int down = (format_.height - tileSide_) / tileStep + 1;
  std::vector<Tile> tiles(std::size_t(across * down));
  parallelRows(across * down, [&](int i) {
    const int left = i % across * tileStep, top = i / across * tileStep;
    tiles[i] = {left, top, scoreTile(left, top)};
  });
  // Stable, so that tiles of equal score keep their reading order and the choice is repeatable.
  std::ranges::stable_sort(tiles, std::greater(), &Tile::score);
  std::vector<Tile> best;
  for (const Tile& tile : tiles) {
    const auto overlaps = [&](const Tile& other) {
      return std::abs(other.left - tile.left) < tileSide_ && std::abs(other.top - tile.top) < tileSide_;
    };
    if (std::ranges::none_of(best, overlaps)) best.push_back(tile);
    if (best.size() == tilesAnalysed) break;
  }
  return best;
}

std::optional<double> ScreenDetector::detect(const ScratchPicture& picture, int resolution) const {
  if (tileSide_ < smallestTile) return {};
  const std::vector<Tile> tiles = pickBestTiles();
  const int count = int(tiles.size()), area = tileSide_ * tileSide_;
  std::vector<std::optional<ScreenPeak>> peaks(std::size_t(count * format_.channels()));
  parallelRows(count, [&](int i) {
    const std::vector<float> values = withSampleType(format_, [&]<class Sample>(Sample) {
      return readTile<Sample>(picture, {tiles[i].left, tiles[i].top}, tileSide_);
    });
    parallelRows(format_.channels(), [&](int channel) {
      // Grouped by channel rather than by tile, because agreedFrequency takes the peaks of one
      // channel as a single span.
      peaks[channel * count + i] = findScreenPeak(std::span(values).subspan(channel * area, area), tileSide_,
                                                  plausibleScreens(resolution));
    });
  });
  std::optional<double> coarsest;
  for (int channel = 0; channel < format_.channels(); ++channel) {
    const auto frequency = agreedFrequency(std::span(peaks).subspan(channel * count, count));
    // Cycles per pixel times pixels per inch: 0.25 at 600 is 150 lines per inch.
    if (frequency && (!coarsest || *frequency * resolution < *coarsest)) coarsest = *frequency * resolution;
  }
  return coarsest;
}

std::optional<double> detectScreen(Rows rows, int resolution, const std::string& scratchFolder,
                                   Progress& progress) {
  // The detector takes the format before the rows are moved away. Storing the picture is what
  // pulls the rows through the survey, and it is finished before detect starts.
  ScreenDetector detector(rows->format());
  return detector.detect(*keepWholePicture(*detector.surveyTiles(std::move(rows)), scratchFolder, progress),
                         resolution);
}
