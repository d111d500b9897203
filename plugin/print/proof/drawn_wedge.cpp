/*
 * Draws a control wedge as a four-ink image, from a list of ink percentages. The list runs through
 * the patches row by row, and each pixel finds its patch by integer division. Single inks come
 * first, then mixtures of two and three inks, then greys: 40 + 12 + 8 = 60 patches.
 */
#include "print/proof/drawn_wedge.h"

#include <cmath>

namespace {

using Inks = std::array<int, 4>;  ///< percent of cyan, magenta, yellow and black

constexpr int patchesInRow = 20;

std::vector<Inks> wedgePatches() {
  std::vector<Inks> patches;
  for (std::size_t ink = 0; ink < 4; ++ink) {
    // `emplace_back` makes a patch of four zeros, so the other inks stay empty.
    for (int percent = 10; percent <= 100; percent += 10) patches.emplace_back()[ink] = percent;
  }
  for (const int percent : {100, 50, 25}) {
    for (const auto [cyan, magenta, yellow] : {std::array{0, 1, 1}, {1, 0, 1}, {1, 1, 0}, {1, 1, 1}})
      patches.push_back({cyan * percent, magenta * percent, yellow * percent, 0});
  }
  // A press needs more cyan than magenta and yellow for a grey.
  for (const auto [cyan, others] :
       {std::array{10, 7}, {20, 15}, {30, 23}, {40, 31}, {50, 40}, {60, 50}, {70, 60}, {80, 72}})
    patches.push_back({cyan, others, others, 0});
  return patches;
}

}  // namespace

MediaWedge drawMediaWedge() {
  constexpr int side = 70;  // pixels
  constexpr double pixelsPerMillimeter = 10;
  const std::vector<Inks> patches = wedgePatches();
  // The division drops an incomplete last row, so the number of patches must stay a multiple of
  // 20.
  const int rows = int(patches.size()) / patchesInRow;
  // Three rows of twenty patches make 1400 by 210 pixels, or 140 by 21 mm.
  MediaWedge wedge{drawnWedgeName, Image<std::uint8_t>(rows * side, patchesInRow * side, 4),
                   patchesInRow * side / pixelsPerMillimeter, rows * side / pixelsPerMillimeter};
  const ImageView<std::uint8_t> inks = wedge.inks.view();
  for (int y = 0; y < inks.rows; ++y) {
    for (int ink = 0; ink < 4; ++ink) {
      const std::span<std::uint8_t> row = inks.plane(y, ink);
      // For example, x = 150 and y = 75 lie in patch 1 * 20 + 2 = 22, which is 30 percent yellow;
      // 76.5 is rounded to 77.
      for (int x = 0; x < int(row.size()); ++x)
        row[x] = std::uint8_t(std::lround(patches[y / side * patchesInRow + x / side][ink] * 255 / 100.0));
    }
  }
  return wedge;
}
