#include "autodetect/finder/pixel_runs.h"

#include <algorithm>

static std::size_t rootOf(std::vector<PixelRun>& runs, std::size_t run) {
  while (runs[run].root != run) run = runs[run].root = runs[runs[run].root].root;
  return run;
}

std::vector<PixelRun> connectedRuns(const Image<std::uint8_t>& mask) {
  std::vector<PixelRun> runs;
  std::size_t above = 0;
  for (int y = 0; y < mask.rows(); ++y) {
    const auto row = mask.view().row(y);
    const std::size_t rowStart = runs.size();
    for (auto from = std::ranges::find(row, 1); from != row.end(); from = std::find(from, row.end(), 1)) {
      const int first = int(from - row.begin());
      from = std::find(from, row.end(), 0);
      const int last = int(from - row.begin());
      runs.push_back({y, first, last, runs.size()});
      while (above < rowStart && runs[above].last <= first) ++above;
      for (std::size_t other = above; other < rowStart && runs[other].first < last; ++other) {
        const std::size_t a = rootOf(runs, other), b = rootOf(runs, runs.size() - 1);
        runs[std::max(a, b)].root = std::min(a, b);
      }
    }
    above = rowStart;
  }
  for (std::size_t run = 0; run < runs.size(); ++run) runs[run].root = rootOf(runs, run);
  return runs;
}
