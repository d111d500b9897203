/*
 * Finds a printed target as the connected dark area with the most colourful pixels and returns the
 * smallest turned box around it. The paper's level sets the limit for ink, the ink mask is split
 * into connected runs, and the colour is added up per area. Grey previews and ones with too little
 * colour give nothing, so that the caller can search otherwise.
 */
#include "autodetect/finder/inked_area.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "autodetect/finder/pixel_runs.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr double inkShareOfPaper = 0.7;
constexpr int colorfulSpread = 40;
/// So much of the preview is colourful at least, where there is a target.
constexpr double smallestColorShare = 0.02;

// A strong yellow such as (250, 240, 40) is bright but counts as 40, so colourful patches pass for
// ink.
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
  // Walks down from white: of 100000 samples 1000 may be skipped, so with 600 at 255 and 700 at
  // 254 it stops at 254.
  for (int left = std::accumulate(counts.begin(), counts.end(), 0) / 100; level > 0 && counts[level] <= left;)
    left -= counts[level--];
  return int(level);
}

Image<std::uint8_t> maskOfInk(const Bitmap& preview) {
  // Paper of level 245 gives a limit of 171.
  const int limit = int(inkShareOfPaper * levelOfPaper(preview));
  Image<std::uint8_t> mask(preview.height(), preview.width(), 1);
  parallelRows(mask.rows(), [&](int y) {
    for (int x = 0; std::uint8_t & isInk : mask.view().row(y))
      isInk = darkestChannel(preview.pixel(x++, y)) < limit;
  });
  return mask;
}

int countColorfulPixels(const Bitmap& preview, const PixelRun& run) {
  int count = 0;
  const std::uint8_t* pixel = preview.pixel(run.first, run.y);
  for (int x = run.first; x < run.last; ++x, pixel += preview.bytesPerPixel())
    count += std::max(std::max(pixel[0], pixel[1]), pixel[2]) - darkestChannel(pixel) > colorfulSpread;
  return count;
}

}  // namespace

std::optional<TurnedBox> findInkedArea(const Bitmap& preview) {
  if (!preview.hasColor()) return std::nullopt;
  const std::vector<PixelRun> runs = connectedRuns(maskOfInk(preview));
  std::vector<int> colorful(runs.size());
  // Runs of one area share a root, so their counts meet in that entry.
  for (const PixelRun& run : runs) colorful[run.root] += countColorfulPixels(preview, run);
  const auto most = std::ranges::max_element(colorful);
  if (most == colorful.end() || *most < smallestColorShare * preview.width() * preview.height())
    return std::nullopt;

  std::vector<DoublePoint> ends;
  for (const PixelRun& run : runs) {
    if (run.root != std::size_t(most - colorful.begin())) continue;
    // `last` is one past the run, which makes it the right edge of its last pixel.
    for (const int x : {run.first, run.last}) ends.push_back({double(x), run.y + 0.5});
  }
  return smallestBoxAround(ends);
}
