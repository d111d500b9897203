#include "retouch/infrared/shift_search.h"

#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "imaging/parallel_rows.h"
#include "imaging/ranking.h"
#include "retouch/infrared/infrared_tuning.h"
#include "retouch/overlapping_bands.h"

namespace {

constexpr int tileSize = 150, blockSize = 10, comparedTiles = 4, mostBands = 6;
constexpr std::int64_t bandBytes = 128 << 20;

/// Compares the tiles of a band in which the infrared shows most, at every shift that the scanner may have.
template <class Sample>
class ShiftSearch {
 public:
  ShiftSearch(const ScratchPicture& visible, const ScratchPicture& infrared, const Band& band,
              const InfraredScan& scan)
      : grey_(readGrey(visible, band, scan.isInverted)),
        infrared_(readBand<Sample>(infrared, band)),
        range_(alignmentSearchRange(scan)),
        isCoarse_(scan.resolution <= 600) {}

  /// Nothing when the best shift lies at the end of the range: a better one may lie beyond.
  std::optional<Point> searchAlignmentInBand() const {
    const std::vector<Rect> windows = bestWindows();
    const int rowShifts = 2 * range_.y + 1;
    const auto shiftAt = [&](int i) { return Point{i / rowShifts - range_.x, i % rowShifts - range_.y}; };
    std::vector<double> scores((2 * range_.x + 1) * rowShifts);
    parallelRows(int(scores.size()), [&](int i) { scores[i] = likeness(windows, shiftAt(i)); });
    const auto best = std::ranges::max_element(scores);
    const Point shift = shiftAt(int(best - scores.begin()));
    const auto isAtEnd = [](int value, int range) { return range > 0 && std::abs(value) == range; };
    if (*best == 0 || isAtEnd(shift.x, range_.x) || isAtEnd(shift.y, range_.y)) return std::nullopt;
    return Point{-shift.x, -shift.y};
  }

 private:
  static constexpr int highest = std::numeric_limits<Sample>::max();

  /// Dust is dark in the result, as it is in the infrared.
  static Image<Sample> readGrey(const ScratchPicture& visible, const Band& band, bool isInverted) {
    const int width = visible.format().width, channels = visible.format().channels();
    Image<Sample> grey(band.bottom - band.top, width, 1);
    parallelRowGroups(grey.rows(), 32, [&](int first, int end) {
      Image<Sample> row(1, width, channels);
      const Sample *red = row.view().plane(0, 0).data(), *green = row.view().plane(0, channels / 2).data(),
                   *blue = row.view().plane(0, channels - 1).data();
      const int flipped = isInverted ? highest : 0;
      for (int y = first; y < end; ++y) {
        visible.read(band.top + y, row.view());
        const auto means = grey.view().row(y);
        for (std::size_t x = 0; x < means.size(); ++x)
          means[x] = Sample((red[x] + green[x] + blue[x]) / 3 ^ flipped);
      }
    });
    return grey;
  }

  /// The parts of the tiles that stay inside them at every shift. The outer tenths of the band are left out.
  std::vector<Rect> allWindows() const {
    const int width = grey_.width(), height = grey_.rows();
    const int rowStep = std::max((isCoarse_ ? tileSize * 4 / 5 : tileSize) - 2 * range_.y, 1);
    std::vector<Rect> windows;
    for (int y = height / 10; y + tileSize <= height - height / 10; y += rowStep) {
      for (int x = width / 10 + range_.x; x + tileSize <= width - width / 10; x += tileSize - 2 * range_.x) {
        windows.push_back(insetRect({x, y, x + tileSize, y + tileSize}, range_.x, range_.y));
      }
    }
    return windows;
  }

  std::vector<Rect> bestWindows() const {
    const std::vector<Rect> windows = allWindows();
    std::vector<double> measures(windows.size());
    parallelRows(int(windows.size()), [&](int i) { measures[i] = measureWindow(windows[i]); });
    std::map<double, Rect, std::greater<>> byMeasure;
    for (std::size_t i = 0; i < windows.size(); ++i) byMeasure[measures[i]] = windows[i];
    std::vector<Rect> best;
    for (const auto& [measure, window] : byMeasure) {
      if (best.size() < comparedTiles) best.push_back(window);
    }
    return best;
  }

  /// High where the infrared varies under a bright picture, in which dust is seen best.
  double measureWindow(Rect window) const {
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
      const Sample *grey = grey_.view().row(y).data(), *infrared = infrared_.view().row(y).data();
      for (int x = block.left; x < block.right; ++x) {
        greySum += grey[x];
        if (grey[x] >= highest / 10)
          ++count, sum += infrared[x], squares += std::int64_t(infrared[x]) * infrared[x];
      }
    }
    return {double(greySum), count == 0 ? 0 : double(squares * count - sum * sum) / double(count * count)};
  }

  /// The square of the normalised correlation; 0 where there is nothing to compare.
  double likeness(std::span<const Rect> windows, Point shift) const {
    std::uint64_t products = 0, greySquares = 0, infraredSquares = 0;
    for (const Rect& window : windows) {
      for (int y = window.top; y < window.bottom; ++y) {
        const Sample* greyRow = &grey_.view().row(y)[window.left];
        const Sample* infraredRow = &infrared_.view().row(y + shift.y)[window.left + shift.x];
        for (int x = 0; x < rectWidth(window); ++x) {
          const std::uint32_t grey = greyRow[x], infrared = infraredRow[x];
          products += grey * infrared, greySquares += grey * grey, infraredSquares += infrared * infrared;
        }
      }
    }
    return products == 0
               ? 0
               : double(products) * double(products) / (double(greySquares) * double(infraredSquares));
  }

  Image<Sample> grey_, infrared_;
  Point range_;
  bool isCoarse_;
};

/// At most six bands that are spread over the picture.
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
