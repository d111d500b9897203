#include "autodetect/finder/prints/yellowed_paper.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "imaging/parallel_rows.h"

namespace {

/// The colour is followed from one square of so many pixels to the next.
constexpr int cellSide = 3;
/// Paper changes by so many levels at most from cell to cell; where a print begins there is a step.
constexpr float mostChange = 9;
constexpr float likePaper = 10, mostUnevenness = 4;
/// Darker paper doesn't show it, and what has less blue left is a picture.
constexpr float darkestPaper = 110, leastBlue = 0.4F;
/// Smaller patches of the paper's colour are parts of pictures.
constexpr double leastShareOfPage = 0.02;

struct Cells {
  int width = 0, height = 0;
  std::vector<ProbedColor> colors;
};

Cells cellsOf(const Bitmap& scan) {
  Cells cells{scan.width() / cellSide, scan.height() / cellSide, {}};
  cells.colors.resize(std::size_t(cells.width) * cells.height);
  parallelRows(cells.height, [&](int row) {
    for (int column = 0; column < cells.width; ++column) {
      ProbedColor& mean = cells.colors[std::size_t(row) * cells.width + column];
      mean = {};
      for (int y = row * cellSide; y < (row + 1) * cellSide; ++y) {
        const std::uint8_t* pixel = scan.row(y).data() + column * cellSide * scan.bytesPerPixel();
        for (int x = 0; x < cellSide; ++x, pixel += scan.bytesPerPixel()) {
          for (std::size_t channel = 0; channel < mean.size(); ++channel)
            mean[channel] += float(pixel[channel]) / (cellSide * cellSide);
        }
      }
    }
  });
  return cells;
}

/// Blue goes first, and red last.
bool isYellowed(const ProbedColor& color, const ProbedColor& paper) {
  const float red = paper[0] - color[0], green = paper[1] - color[1], blue = paper[2] - color[2];
  return red > -mostUnevenness && green > red - mostUnevenness && blue > green - mostUnevenness &&
         color[2] > leastBlue * paper[2];
}

/// Lists the cells that can be reached from one of the paper's colour, and marks them.
std::vector<int> pageFrom(int start, const Cells& cells, const ProbedColor& paper,
                          std::vector<bool>& isTaken) {
  std::vector<int> page{start};
  isTaken[start] = true;
  for (std::size_t next = 0; next < page.size(); ++next) {
    const int cell = page[next], column = cell % cells.width;
    const auto take = [&](int neighbour) {
      if (isTaken[neighbour] || colorDifference(cells.colors[neighbour], cells.colors[cell]) > mostChange ||
          !isYellowed(cells.colors[neighbour], paper))
        return;
      isTaken[neighbour] = true;
      page.push_back(neighbour);
    };
    if (column > 0) take(cell - 1);
    if (column < cells.width - 1) take(cell + 1);
    if (cell >= cells.width) take(cell - cells.width);
    if (cell < int(cells.colors.size()) - cells.width) take(cell + cells.width);
  }
  return page;
}

/// Changes the pixels of a cell and, up to the edge of a print, those around it.
void bleach(Bitmap& scan, const Cells& cells, int cell, const ProbedColor& paper) {
  const ProbedColor& found = cells.colors[cell];
  const int left = cell % cells.width * cellSide, top = cell / cells.width * cellSide;
  const Rect around =
      clipRectTo({left - cellSide, top - cellSide, left + 2 * cellSide, top + 2 * cellSide}, scan.bounds());
  for (int y = around.top; y < around.bottom; ++y) {
    for (int x = around.left; x < around.right; ++x) {
      std::uint8_t* pixel = scan.pixel(x, y);
      if (colorDifference({float(pixel[0]), float(pixel[1]), float(pixel[2])}, found) > likePaper) continue;
      for (std::size_t channel = 0; channel < paper.size(); ++channel)
        pixel[channel] = std::uint8_t(std::lround(paper[channel]));
    }
  }
}

}  // namespace

bool bleachYellowedPaper(Bitmap& scan, std::span<const ProbedColor> papers) {
  const Cells cells = cellsOf(scan);
  const auto leastPage = std::size_t(leastShareOfPage * double(cells.colors.size()));
  std::vector<bool> isTaken(cells.colors.size());
  bool hasChanged = false;
  for (const ProbedColor& paper : papers) {
    if (paper[1] < darkestPaper) continue;
    for (int start = 0; start < int(cells.colors.size()); ++start) {
      if (isTaken[start] || colorDifference(cells.colors[start], paper) > likePaper / 2) continue;
      const std::vector<int> page = pageFrom(start, cells, paper, isTaken);
      if (page.size() < leastPage) continue;
      for (const int cell : page) {
        if (colorDifference(cells.colors[cell], paper) <= likePaper) continue;
        bleach(scan, cells, cell, paper);
        hasChanged = true;
      }
    }
  }
  return hasChanged;
}
