#include "retouch/infrared/shift_search.h"

#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "imaging/numbers/ranking.h"
#include "imaging/parallel_rows.h"
#include "retouch/infrared/infrared_tuning.h"
#include "retouch/overlapping_bands.h"

namespace {

constexpr int tileSize = 150, blockSize = 10, comparedTiles = 4, mostBands = 6;
constexpr std::int64_t bandBytes = 128 << 20;

/// Some pixels of both scans. The visible ones are grey, with dust as dark as it is in the infrared.
template <class Sample>
struct ScanPair {
  static constexpr int highest = std::numeric_limits<Sample>::max();
  Image<Sample> grey, infrared;

  void read(const ScratchPicture& visibleScan, const ScratchPicture& infraredScan, int top, bool isInverted) {
    const int width = grey.width(), channels = visibleScan.format().channels();
    infraredScan.read(top, infrared.view());
    parallelRowGroups(grey.rows(), 16, [&](int first, int end) {
      Image<Sample> row(1, width, channels);
      const Sample *red = row.view().plane(0, 0).data(), *green = row.view().plane(0, channels / 2).data(),
                   *blue = row.view().plane(0, channels - 1).data();
      for (int y = first; y < end; ++y) {
        visibleScan.read(top + y, row.view());
        Sample* means = grey.view().row(y).data();
        for (int x = 0; x < width; ++x) {
          const int mean = (red[x] + green[x] + blue[x]) / 3;
          means[x] = Sample(isInverted ? highest - mean : mean);
        }
      }
    });
  }

  ScanPair tileAt(int left) const {
    ScanPair tile{{tileSize, tileSize, 1}, {tileSize, tileSize, 1}};
    for (int y = 0; y < tileSize; ++y) {
      std::copy_n(&grey.view().row(y)[left], tileSize, tile.grey.view().row(y).begin());
      std::copy_n(&infrared.view().row(y)[left], tileSize, tile.infrared.view().row(y).begin());
    }
    return tile;
  }

  /// High where the infrared varies under a bright picture, in which dust is seen best.
  double measure(Rect window) const {
    --window.right, --window.bottom;
    double texture = 0, brightness = 0;
    for (int y = window.top; y < window.bottom; y += blockSize) {
      for (int x = window.left; x < window.right; x += blockSize) {
        const Rect block = clipRectTo({x, y, x + blockSize, y + blockSize}, window);
        const auto [greySum, variance] = measureBlock(block);
        texture += greySum / (rectWidth(block) * rectHeight(block)) * variance;
        brightness += greySum;
      }
    }
    return texture * brightness;
  }

  /// The sum of the grey samples, and the variance of the infrared under those that aren't nearly black.
  std::pair<double, double> measureBlock(const Rect& block) const {
    std::int64_t greySum = 0, count = 0, sum = 0, squares = 0;
    for (int y = block.top; y < block.bottom; ++y) {
      const Sample *greyRow = grey.view().row(y).data(), *infraredRow = infrared.view().row(y).data();
      for (int x = block.left; x < block.right; ++x) {
        const std::int64_t level = infraredRow[x];
        greySum += greyRow[x];
        if (greyRow[x] >= highest / 10) ++count, sum += level, squares += level * level;
      }
    }
    return {double(greySum), count == 0 ? 0 : double(squares * count - sum * sum) / double(count * count)};
  }
};

/// Compares the tiles of a band in which the infrared shows most, at every shift that the scanner may have.
template <class Sample>
class ShiftSearch {
 public:
  ShiftSearch(const ScratchPicture& visible, const ScratchPicture& infrared, const Band& band,
              const InfraredScan& scan)
      : range_(alignmentSearchRange(scan)),
        window_(insetRect({0, 0, tileSize, tileSize}, range_.x, range_.y)) {
    const int width = visible.format().width, border = (band.bottom - band.top) / 10;
    const int rowStep = (scan.resolution <= 600 ? tileSize * 4 / 5 : tileSize) - 2 * range_.y;
    ScanPair<Sample> strip{{tileSize, width, 1}, {tileSize, width, 1}};
    for (int top = band.top + border; top + tileSize <= band.bottom - border; top += rowStep) {
      strip.read(visible, infrared, top, scan.isInverted);
      keepBestTiles(strip);
    }
  }

  /// It gives nothing when the best shift lies at the end of the range: a better one may lie beyond.
  std::optional<Point> searchAlignmentInBand() const {
    const int rowShifts = 2 * range_.y + 1;
    const auto shiftAt = [&](int i) { return Point{i / rowShifts - range_.x, i % rowShifts - range_.y}; };
    std::vector<double> scores((2 * range_.x + 1) * rowShifts);
    parallelRows(int(scores.size()), [&](int i) { scores[i] = likeness(shiftAt(i)); });
    const auto best = std::ranges::max_element(scores);
    const Point shift = shiftAt(int(best - scores.begin()));
    const auto isAtEnd = [](int value, int range) { return range > 0 && std::abs(value) == range; };
    if (*best == 0 || isAtEnd(shift.x, range_.x) || isAtEnd(shift.y, range_.y)) return std::nullopt;
    return Point{-shift.x, -shift.y};
  }

 private:
  /// The outer tenths are left out, where the film's holder may show.
  void keepBestTiles(const ScanPair<Sample>& strip) {
    const int width = strip.grey.width();
    std::vector<int> lefts;
    for (int x = width / 10 + range_.x; x + tileSize <= width - width / 10; x += rectWidth(window_))
      lefts.push_back(x);
    std::vector<double> measures(lefts.size());
    parallelRows(int(lefts.size()),
                 [&](int i) { measures[i] = strip.measure(offsetRect(window_, lefts[i], 0)); });
    for (std::size_t i = 0; i < lefts.size(); ++i) {
      tiles_[measures[i]] = strip.tileAt(lefts[i]);
      if (tiles_.size() > comparedTiles) tiles_.erase(tiles_.begin());
    }
  }

  /// The square of the normalised correlation; 0 where there is nothing to compare.
  double likeness(Point shift) const {
    std::uint64_t products = 0, greySquares = 0, infraredSquares = 0;
    for (const auto& [measure, tile] : tiles_) {
      for (int y = window_.top; y < window_.bottom; ++y) {
        const Sample* greyRow = &tile.grey.view().row(y)[window_.left];
        const Sample* infraredRow = &tile.infrared.view().row(y + shift.y)[window_.left + shift.x];
        for (int x = 0; x < rectWidth(window_); ++x) {
          const std::uint32_t grey = greyRow[x], infrared = infraredRow[x];
          products += grey * infrared, greySquares += grey * grey, infraredSquares += infrared * infrared;
        }
      }
    }
    return products == 0
               ? 0
               : double(products) * double(products) / (double(greySquares) * double(infraredSquares));
  }

  Point range_;
  Rect window_;                               ///< the part of a tile that stays inside it at every shift
  std::map<double, ScanPair<Sample>> tiles_;  ///< by their measure
};

/// Gives at most six bands that are spread over the picture.
std::vector<Band> sampledBands(const RowFormat& visible, const RowFormat& infrared) {
  const std::int64_t bytes = (visible.rowBytes() + infrared.rowBytes()) * visible.height;
  const int rows = std::max(visible.height / int((bytes + bandBytes - 1) / bandBytes), 1);
  const int count = std::min(visible.height / rows, mostBands);
  std::vector<Band> bands;
  for (int i = 0; i < count; ++i) {
    const int top = i * (visible.height / count);
    bands.push_back({top, top + rows, top, top + rows});
  }
  return bands;
}

/// Of two values the more modest one is believed.
int representativeValue(std::span<const std::int32_t> values) {
  if (values.size() == 2) return std::abs(values[1]) < std::abs(values[0]) ? values[1] : values[0];
  return medianOfInts(values);
}

}  // namespace

Point measureAlignment(const ScratchPicture& visible, const ScratchPicture& infrared,
                       const InfraredScan& scan, Progress& progress) {
  std::vector<std::int32_t> columnShifts, rowShifts;
  for (const Band& band : sampledBands(visible.format(), infrared.format())) {
    const std::optional<Point> shift = withSampleType(visible.format(), [&]<class Sample>(Sample) {
      return ShiftSearch<Sample>(visible, infrared, band, scan).searchAlignmentInBand();
    });
    if (shift) columnShifts.push_back(shift->x), rowShifts.push_back(shift->y);
    progress.report(band.bottom, visible.format().height);
  }
  return {representativeValue(columnShifts), representativeValue(rowShifts)};
}
