#include "imaging/statistics/preview_measurements.h"

#include <algorithm>
#include <cmath>

#include "imaging/geometry/frame_outline.h"

namespace {

constexpr int levels = 65536, top = levels - 1;
constexpr std::int64_t fewPixels = 10000;
constexpr int widestBorder = 80;  ///< percent

/// A rectangle of one of the preview's line-planar pictures, and where the picture lies.
struct MeasuredPixels {
  ImageView<const std::uint16_t> picture;
  PreviewGeometry geometry;
  Rect rect;

  bool isEmpty() const { return rectWidth(rect) <= 0 || rectHeight(rect) <= 0; }
  Rgb16 at(int x, int y) const {
    const std::uint16_t* red = picture.row(y).data() + x;
    return {red[0], red[picture.width], red[2 * picture.width]};
  }
  template <class Visit>
  void forEach(const Visit& visit) const {
    for (int y = rect.top; y < rect.bottom; ++y)
      for (int x = rect.left; x < rect.right; ++x) visit(at(x, y));
  }
};

MeasuredPixels pixelsOf(const PreviewPictures& pictures, const DoubleRect& area) {
  const auto& picture = useLargePreviewForArea(pictures, area) ? pictures.largeSource : pictures.source;
  if (!picture) return {};
  PreviewGeometry geometry = pictures.geometry;
  geometry.area = {0, 0, picture->width(), picture->rows()};
  return {picture->view(), geometry,
          clipRectTo(imageRectToPreviewRect(area, geometry, Oriented::no), geometry.area)};
}

/// Marks the pixels of a rectangle that show no film.
class FilmGaps {
 public:
  FilmGaps(const MeasuredPixels& pixels, const ExtremesOptions& options)
      : rect_(pixels.rect), marks_(rectHeight(rect_), rectWidth(rect_), 1) {
    if (options.skipsBlue && markBluePixels(pixels)) joinGaps();
    if (options.holderBelow > 0) markHolder(pixels, options.holderBelow);
  }

  bool contains(int x, int y) const { return marks_.view().row(y - rect_.top)[x - rect_.left] != 0; }

 private:
  /// The rows or the columns of the marks.
  struct Lines {
    int count, length;
    std::ptrdiff_t lineStep, step;
  };

  static int lengthOf(RowSpan run) { return run.last - run.first; }
  static int longest(const std::vector<RowSpan>& runs) {
    return lengthOf(std::ranges::max(runs, {}, lengthOf));
  }

  std::uint8_t& mark(const Lines& lines, int line, int place) {
    return marks_.view().data[line * lines.lineStep + place * lines.step];
  }

  void markRect(const Rect& rect) {
    const auto marks = marks_.view();
    const Rect inside = clipRectTo(rect, {0, 0, marks.width, marks.rows});
    for (int row = inside.top; row < inside.bottom; ++row)
      std::fill_n(marks.row(row).begin() + inside.left, rectWidth(inside), 1);
  }

  /// It is large, so a coarse grid finds it.
  void markHolder(const MeasuredPixels& pixels, std::uint16_t below) {
    const int step = 1 + std::max(marks_.width(), marks_.rows()) / 300, reach = 4 * step;
    const auto next = [step](int place, int size) {
      return place == size - 1 ? size : std::min(place + step, size - 1);
    };
    for (int y = 0; y < marks_.rows(); y = next(y, marks_.rows())) {
      for (int x = 0; x < marks_.width(); x = next(x, marks_.width())) {
        if (std::ranges::max(pixels.at(rect_.left + x, rect_.top + y)) < below)
          markRect({x - reach, y - reach, x + reach + 1, y + reach + 1});
      }
    }
  }

  /// False when there is none.
  bool markBluePixels(const MeasuredPixels& pixels) {
    const auto marks = marks_.view();
    bool isAny = false;
    for (int y = 0; y < marks.rows; ++y) {
      for (int x = 0; x < marks.width; ++x) {
        const Rgb16 color = pixels.at(rect_.left + x, rect_.top + y);
        if (color[0] >= color[2]) continue;
        markRect({x - 1, y - 1, x + 2, y + 2});
        isAny = true;
      }
    }
    return isAny;
  }

  void joinGaps() {
    const Lines rows{marks_.rows(), marks_.width(), marks_.width(), 1};
    const Lines columns{marks_.width(), marks_.rows(), 1, marks_.width()};
    const auto rowRuns = longestRuns(rows), columnRuns = longestRuns(columns);
    if (longest(columnRuns) > longest(rowRuns))
      joinRuns(columns, columnRuns);
    else
      joinRuns(rows, rowRuns);
  }

  std::vector<RowSpan> longestRuns(const Lines& lines) {
    std::vector<RowSpan> runs(lines.count);
    for (int line = 0; line < lines.count; ++line) {
      for (int first = 0, place = 0; place < lines.length; ++place) {
        if (mark(lines, line, place) == 0)
          first = place + 1;
        else if (place + 1 - first > lengthOf(runs[line]))
          runs[line] = {first, place + 1};
      }
    }
    return runs;
  }

  /// Widens each line's run by that of the line before it.
  void joinRuns(const Lines& lines, const std::vector<RowSpan>& runs) {
    for (int line = 1; line < lines.count; ++line) {
      const RowSpan own = runs[line], before = runs[line - 1];
      if (lengthOf(own) == 0 || lengthOf(before) == 0) continue;
      for (int place = std::min(own.first, before.first); place < std::max(own.last, before.last); ++place)
        mark(lines, line, place) = 1;
    }
  }

  Rect rect_;
  Image<std::uint8_t> marks_;
};

/// The first level, from the dark or from the bright end, at which more than `leftOut` pixels are passed.
std::uint16_t levelBehind(const std::vector<std::uint32_t>& counts, double leftOut, bool fromTop) {
  const auto levelAt = [&](int step) { return std::uint16_t(fromTop ? top - step : step); };
  std::int64_t passed = 0;
  for (int step = 0; step < top; ++step) {
    passed += counts[levelAt(step)];
    if (double(passed) > leftOut) return levelAt(step);
  }
  return levelAt(top);
}

/// What a channel's samples count as in a histogram, from 0 to 1.
std::vector<double> histogramLevels(std::size_t channel, const FrameHistogramOptions& options) {
  double low = 0, high = top;
  if (options.stretch && options.stretch->high[channel] > options.stretch->low[channel])
    low = options.stretch->low[channel], high = options.stretch->high[channel];
  std::vector<double> values(levels);
  for (int sample = 0; sample < levels; ++sample) {
    const double value = std::clamp((sample - low) / (high - low), 0.0, 1.0);
    values[sample] = options.gamma == 1 ? value : std::pow(value, 1 / options.gamma);
  }
  return values;
}

}  // namespace

bool useLargePreviewForArea(const PreviewPictures& pictures, const DoubleRect& area) {
  if (!pictures.largeSource || pictures.geometry.isZoomed) return false;
  const Rect rect = imageRectToPreviewRect(area, pictures.geometry, Oriented::no);
  return std::int64_t(rectWidth(rect)) * rectHeight(rect) < fewPixels;
}

std::optional<SampleRange> measureFrameExtremes(const PreviewPictures& pictures, const TurnedArea& frame,
                                                const ExtremesOptions& options) {
  const double border = std::clamp(options.borderPercent, 0, widestBorder) / 100.0;
  const DoubleRect inner = shrinkRectDouble(frame.rect, border, border);
  const Quad corners = quadFromRect(inner);
  const MeasuredPixels pixels =
      pixelsOf(pictures, quadBoundsRect(rotateQuadAbout(corners, -frame.angle, quadCenter(corners))));
  if (pixels.isEmpty()) return std::nullopt;
  const FrameOutline outline = outlineOnPreview(inner, frame.angle, pixels.geometry);
  const FilmGaps gaps(pixels, options);

  std::array<std::vector<std::uint32_t>, 3> counts;
  counts.fill(std::vector<std::uint32_t>(levels));
  std::int64_t counted = 0;
  for (int y = pixels.rect.top; y < pixels.rect.bottom; ++y) {
    const RowSpan span = spanInside(pixels.rect, y, frame.angle != 0 ? &outline : nullptr);
    for (int x = span.first; x < span.last; ++x) {
      if (gaps.contains(x, y)) continue;
      const Rgb16 color = pixels.at(x, y);
      for (std::size_t channel = 0; channel < 3; ++channel) ++counts[channel][color[channel]];
      ++counted;
    }
  }
  if (counted == 0) return std::nullopt;
  SampleRange range;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    range.low[channel] = levelBehind(counts[channel], options.lowFraction * double(counted), false);
    range.high[channel] = levelBehind(counts[channel], options.highFraction * double(counted), true);
  }
  return range;
}

std::optional<std::array<LevelRange, 4>> measureFilmBase(const SampleRange& extremes, int filterColor,
                                                         double gamma) {
  constexpr double smallestGamma = 0.1;
  std::array<LevelRange, 4> ranges;
  for (std::size_t channel = 0; channel < 3; ++channel)
    ranges[channel + 1] = {float(extremes.low[channel]) / top, float(extremes.high[channel]) / top};
  if (filterColor >= 1 && filterColor <= 3) {
    ranges[0] = ranges[filterColor];
    return ranges;
  }
  if (gamma <= smallestGamma) return std::nullopt;
  const auto mean = [gamma](const Rgb16& color) {
    double sum = 0;
    for (const double sample : color) sum += std::pow(sample / top, 1 / gamma);
    return float(std::pow(sum / 3, gamma));
  };
  ranges[0] = {mean(extremes.low), mean(extremes.high)};
  return ranges;
}

FrameHistograms buildFrameHistograms(const PreviewPictures& pictures, const DoubleRect& area,
                                     const FrameHistogramOptions& options) {
  FrameHistograms histograms;
  if (options.bins < 1) return histograms;
  histograms.counts.fill(std::vector<std::uint32_t>(options.bins));
  const std::array values{histogramLevels(0, options), histogramLevels(1, options),
                          histogramLevels(2, options)};
  const auto count = [&, last = options.bins - 1](std::size_t channel, double value) {
    const int bin = int(value * last + 0.5);
    ++histograms.counts[channel][options.reversed ? last - bin : bin];
  };
  pixelsOf(pictures, area).forEach([&](const Rgb16& color) {
    double sum = 0;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      count(channel + 1, values[channel][color[channel]]);
      sum += values[channel][color[channel]];
    }
    count(0, sum / 3);
    ++histograms.pixels;
  });
  return histograms;
}

std::optional<DarkestAndBrightest> findDarkestAndBrightest(const PreviewPictures& pictures,
                                                           const DoubleRect& area,
                                                           const SampleRange& limits) {
  std::optional<DarkestAndBrightest> found;
  double lowest = 0, highest = 0;
  pixelsOf(pictures, area).forEach([&](const Rgb16& color) {
    double sum = 0;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      const int low = limits.low[channel], high = limits.high[channel];
      if (color[channel] < low || color[channel] > high) return;
      if (high > low) sum += double(color[channel] - low) / (high - low);
    }
    if (!found) found = {color, color}, lowest = highest = sum;
    if (sum < lowest) found->darkest = color, lowest = sum;
    if (sum > highest) found->brightest = color, highest = sum;
  });
  return found;
}

std::optional<Rgb16> averagePreviewColorAt(const PreviewPictures& pictures, Point position, int radius) {
  if (!pictures.source) return std::nullopt;
  const MeasuredPixels pixels{pictures.source->view(), pictures.geometry,
                              squareOnPicture(position, radius, pictures.geometry)};
  if (pixels.isEmpty()) return std::nullopt;
  std::array<std::int64_t, 3> sums{};
  pixels.forEach([&](const Rgb16& color) {
    for (std::size_t channel = 0; channel < 3; ++channel) sums[channel] += color[channel];
  });
  const std::int64_t count = std::int64_t(rectWidth(pixels.rect)) * rectHeight(pixels.rect);
  Rgb16 mean;
  std::ranges::transform(sums, mean.begin(),
                         [count](std::int64_t sum) { return std::uint16_t((sum + count / 2) / count); });
  return mean;
}

std::optional<ChannelStatistics> measurePreviewArea(const PreviewPictures& pictures, const DoubleRect& area,
                                                    const ChannelStatisticsOptions& options) {
  const MeasuredPixels pixels = pixelsOf(pictures, area);
  if (pixels.isEmpty()) return std::nullopt;
  Image<std::uint16_t> part(rectHeight(pixels.rect), rectWidth(pixels.rect), 3);
  std::uint16_t* next = part.view().data;
  pixels.forEach([&](const Rgb16& color) { next = std::ranges::copy(color, next).out; });
  return channelStatistics16(part.view(), SampleLayout::interleaved, options);
}

std::optional<std::vector<Rgb16>> measurePreviewGrid(const PreviewPictures& pictures, const DoubleRect& area,
                                                     const PreviewGrid& grid) {
  if (grid.columns < 1 || grid.rows < 1) return std::nullopt;
  const double width = area.width / grid.columns, height = area.height / grid.rows;
  std::vector<Rgb16> means;
  for (int row = 0; row < grid.rows; ++row) {
    for (int column = 0; column < grid.columns; ++column) {
      const DoubleRect cell{area.x + column * width, area.y + row * height, width, height};
      const auto measured =
          measurePreviewArea(pictures, shrinkRectDouble(cell, grid.horizontalGap, grid.verticalGap));
      if (!measured) return std::nullopt;
      means.push_back(measured->means);
    }
  }
  return means;
}
