#include "autodetect/finder/inked_area.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

constexpr double inkShareOfPaper = 0.7;
constexpr int colorfulSpread = 40;
/// So much of the preview is colourful at least, where there is a target.
constexpr double smallestColorShare = 0.02;

int darkestChannel(const std::uint8_t* pixel) {
  return std::min(std::min(pixel[0], pixel[1]), pixel[2]);
}

/// The lightest hundredth of the picture is paper, or a lid that is as white.
int levelOfPaper(const Bitmap& preview) {
  std::array<int, 256> counts{};
  for (int y = 0; y < preview.height(); y += 2) {
    for (int x = 0; x < preview.width(); x += 2) ++counts[std::size_t(darkestChannel(preview.pixel(x, y)))];
  }
  std::size_t level = counts.size() - 1;
  for (int left = std::accumulate(counts.begin(), counts.end(), 0) / 100; level > 0 && counts[level] <= left;)
    left -= counts[level--];
  return int(level);
}

/// Inked pixels side by side in one row; `end` is exclusive.
struct InkRun {
  int y, start, end, colorful;
};

std::vector<InkRun> findInkRuns(const Bitmap& preview) {
  const int limit = int(inkShareOfPaper * levelOfPaper(preview));
  std::vector<InkRun> runs;
  for (int y = 0; y < preview.height(); ++y) {
    const std::uint8_t* pixel = preview.pixel(0, y);
    for (int x = 0; x < preview.width(); ++x, pixel += preview.bytesPerPixel()) {
      const int darkest = darkestChannel(pixel);
      if (darkest >= limit) continue;
      if (runs.empty() || runs.back().y != y || runs.back().end != x) runs.push_back({y, x, x, 0});
      ++runs.back().end;
      runs.back().colorful += std::max(std::max(pixel[0], pixel[1]), pixel[2]) - darkest > colorfulSpread;
    }
  }
  return runs;
}

/// Gives each run a number that it shares with all that it is connected to.
std::vector<std::size_t> labelInkRuns(const std::vector<InkRun>& runs) {
  std::vector<std::size_t> labels(runs.size());
  std::iota(labels.begin(), labels.end(), 0);
  const auto root = [&](std::size_t run) {
    while (labels[run] != run) run = labels[run] = labels[labels[run]];
    return run;
  };
  for (std::size_t run = 0, first = 0; run < runs.size(); ++run) {
    const InkRun& own = runs[run];
    while (std::pair(runs[first].y, runs[first].end) < std::pair(own.y - 1, own.start)) ++first;
    for (std::size_t above = first; runs[above].y < own.y && runs[above].start <= own.end; ++above) {
      const std::size_t joined = root(above);
      labels[root(run)] = joined;
    }
  }
  for (std::size_t run = 0; run < runs.size(); ++run) labels[run] = root(run);
  return labels;
}

}  // namespace

std::optional<TurnedBox> findInkedArea(const Bitmap& preview) {
  if (!preview.hasColor()) return std::nullopt;
  const std::vector<InkRun> runs = findInkRuns(preview);
  const std::vector<std::size_t> labels = labelInkRuns(runs);
  std::vector<int> colorful(runs.size());
  for (std::size_t run = 0; run < runs.size(); ++run) colorful[labels[run]] += runs[run].colorful;
  const auto most = std::ranges::max_element(colorful);
  if (most == colorful.end() || *most < smallestColorShare * preview.width() * preview.height())
    return std::nullopt;

  std::vector<DoublePoint> ends;
  for (std::size_t run = 0; run < runs.size(); ++run) {
    if (labels[run] != std::size_t(most - colorful.begin())) continue;
    for (const int x : {runs[run].start, runs[run].end}) ends.push_back({double(x), runs[run].y + 0.5});
  }
  return smallestBoxAround(ends);
}
