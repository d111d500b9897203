/*
 * Tests CorrectionLayer in two ways. Small tables of pixels with results worked out by hand pin
 * down the rounding, the clamping, the threshold of the twelve narrow sectors, the merging of
 * their rows and the blending by a mask. Random rows are then compared with Reference, a slow
 * version that takes one pixel at a time, adds changes to its three inks and turns the inks back
 * into samples. Rows are planar: one channel of the whole row, then the next.
 */
#include "colorcorrection/correction_layer.h"

#include <gmock/gmock.h>

#include <random>

namespace {

template <class Sample>
using Color = std::array<Sample, 3>;
// An int, so that subtracting samples from it gives signed ink values that can't wrap.
template <class Sample>
constexpr int full = std::numeric_limits<Sample>::max();

// Three samples are also a planar row one pixel wide, so the by-value copy can be corrected in
// place and returned.
template <class Sample, class Grid>
Color<Sample> corrected(const Grid& grid, Color<Sample> color) {
  CorrectionLayer(grid).correctRow<Sample>(color);
  return color;
}

// These numbers serve both as sectors of a Cm6Grid and as columns within the row of a sector.
enum { red, green, blue, cyan, magenta, yellow };

// A sector owns six neighbouring cells, so green (1) with magenta (4) is cell 1 * 6 + 4 = 10.
Cm6Grid gridWith(int sector, int color, int percent) {
  Cm6Grid grid{};
  grid[std::size_t(sector * 6 + color)] = std::int16_t(percent);
  return grid;
}

// In the first case {255, 0, 0} has the inks 0, 255 and 255, so its red strength is min(255, 255)
// - 0 = 255. Cyan 50 adds int(127.5 + 0.5) = 128 to the first ink, which leaves 255 - 128 = 127.
// Negative changes get the same 0.5 and are then cut towards zero: -100 gives int(-254.5) = -254,
// hence the 254 in the fourth case.
TEST(CorrectionLayer, ChangesTheInksOfASector) {
  struct {
    int sector, color, percent;
    Color<std::uint8_t> before, after;
  } const cases[]{
      {red, cyan, 50, {255, 0, 0}, {127, 0, 0}},
      {green, magenta, 50, {0, 255, 0}, {0, 127, 0}},
      {blue, yellow, 50, {0, 0, 255}, {0, 0, 127}},
      {red, yellow, -100, {255, 0, 0}, {255, 0, 254}},
      {green, red, 20, {0, 200, 0}, {0, 160, 0}},
      {cyan, green, -20, {0, 255, 255}, {50, 255, 255}},
      {magenta, blue, -30, {250, 245, 250}, {251, 246, 250}},
      {yellow, blue, 30, {255, 255, 250}, {253, 253, 250}},
      {red, cyan, 30, {255, 253, 253}, {254, 253, 253}},
      {red, cyan, 999, {255, 100, 0}, {0, 100, 0}},
      {red, cyan, 100, {80, 80, 80}, {80, 80, 80}},
      {blue, cyan, 100, {255, 0, 0}, {255, 0, 0}},
  };
  for (const auto& [sector, color, percent, before, after] : cases)
    EXPECT_EQ(corrected<std::uint8_t>(gridWith(sector, color, percent), before), after)
        << sector << ' ' << color << ' ' << percent;
  EXPECT_EQ(corrected<std::uint16_t>(gridWith(red, cyan, 50), {65535, 0, 0}),
            (Color<std::uint16_t>{32767, 0, 0}));
  // A grid of zeros changes nothing, and CorrectionLayerSet::add relies on this answer to drop
  // such layers.
  EXPECT_FALSE(CorrectionLayer(Cm6Grid{}).isActive());
  EXPECT_FALSE(CorrectionLayer(Cm12Grid{}).isActive());
}

// The narrow sectors subtract a threshold from the strength, 15 for bytes and 3840 = 15 * 256 for
// words. With 240 the strength is 15 - 15 = 0 and the pixel stays; with 239 it is 1, and cyan 100
// takes one step from red.
TEST(CorrectionLayer, LeavesWeakColoursToTheNarrowSectors) {
  Cm12Grid grid{};
  grid[cyan] = 100;
  EXPECT_EQ(corrected<std::uint8_t>(grid, {255, 240, 240}), (Color<std::uint8_t>{255, 240, 240}));
  EXPECT_EQ(corrected<std::uint8_t>(grid, {255, 239, 239}), (Color<std::uint8_t>{254, 239, 239}));
  EXPECT_EQ(corrected<std::uint16_t>(grid, {65535, 61695, 61695}),
            (Color<std::uint16_t>{65535, 61695, 61695}));
  EXPECT_EQ(corrected<std::uint16_t>(grid, {65535, 61694, 61694}),
            (Color<std::uint16_t>{65534, 61694, 61694}));
}

// Red 10 keeps its cell beside cyan 3, but beside yellow, one of its own two inks, it moves over:
// magenta becomes 10 and yellow 5 + 10 = 15. The last case adds 30000 to 30000 and must stop at
// 32767 instead of wrapping.
TEST(CorrectionLayer, MergesColoursIntoTheirInks) {
  struct {
    std::array<std::int16_t, 6> row, merged;
  } const cases[]{
      {{10, 0, 0, 0, 0, 0}, {10, 0, 0, 0, 0, 0}},
      {{10, 0, 0, 3, 0, 0}, {10, 0, 0, 3, 0, 0}},
      {{10, 0, 0, 0, 0, 5}, {0, 0, 0, 0, 10, 15}},
      {{10, 20, 0, 0, 0, 5}, {0, 0, 0, 20, 10, 35}},
      {{0, 0, 30000, 30000, 0, 0}, {0, 0, 0, 32767, 30000, 0}},
  };
  for (const auto& [row, merged] : cases) {
    Cm12Grid grid{}, expected{};
    // Cell 66 = 11 * 6 starts the last of the twelve rows, so the copy ends exactly at the end of
    // the grid.
    std::ranges::copy(row, grid.begin() + 66);
    std::ranges::copy(merged, expected.begin() + 66);
    EXPECT_EQ(mergeCm12Adjustments(grid), expected);
  }
}

/// One pixel by the plain rules: first the strengths of the sectors, then what they add to the inks.
template <class Sample>
struct Reference {
  using Gain = std::conditional_t<sizeof(Sample) == 1, double, float>;
  // The inks of the original pixel. They stay as they are while `inks` collects the changes, so
  // the strength of one sector doesn't depend on what another has added.
  int c, m, y;
  std::array<int, 3> inks;

  explicit Reference(const Color<Sample>& color)
      : c(full<Sample> - color[0]), m(full<Sample> - color[1]), y(full<Sample> - color[2]), inks{c, m, y} {}

  // Each cell's share is rounded by itself before it is added; rounding the sum once would give
  // other results. A strength below 1 means that the pixel is outside the sector, and a negative
  // one would turn the correction round.
  void add(int strength, const std::int16_t* row) {
    constexpr bool changes[6][3]{{0, 1, 1}, {1, 0, 1}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    if (strength < 1) return;
    for (int color = 0; color < 6; ++color)
      for (int ink = 0; ink < 3; ++ink)
        if (changes[color][ink]) inks[ink] += int(strength * Gain(row[color] / 100.0) + Gain(0.5));
  }

  // Clamping waits until here, so the inks may leave the range for a while and come back with a
  // later sector.
  Color<Sample> result() const {
    Color<Sample> color;
    for (int i = 0; i < 3; ++i) color[i] = Sample(full<Sample> - std::clamp(inks[i], 0, full<Sample>));
    return color;
  }

  static Color<Sample> corrected(const Cm6Grid& grid, const Color<Sample>& color) {
    Reference pixel(color);
    const auto [c, m, y, inks] = pixel;
    const int strengths[]{std::min(m, y) - c, std::min(c, y) - m, std::min(c, m) - y,
                          c - std::max(m, y), m - std::max(c, y), y - std::max(c, m)};
    for (int sector = 0; sector < 6; ++sector) pixel.add(strengths[sector], &grid[sector * 6]);
    return pixel.result();
  }

  /// Only the sectors next to the pixel's hue count.
  static Color<Sample> corrected(const Cm12Grid& grid, const Color<Sample>& color) {
    Reference pixel(color);
    const auto [c, m, y, inks] = pixel;
    // The hue runs from 0 to 6 and twice its value is the sector: yellow has 1 and sector 2, green
    // 2 and sector 4. Pure red comes out as 6, grey as 0.
    const int hi = std::max({c, m, y}), lo = std::min({c, m, y});
    const float d = hi - lo;
    const float hue = d == 0    ? 0
                      : c == hi ? (m == lo ? 2 + (hi - y) / d : 4 - (hi - m) / d)
                      : m == hi ? (y == lo ? 4 + (hi - c) / d : 6 - (hi - y) / d)
                                : (c == lo ? (hi - m) / d : 2 - (hi - c) / d);
    const int redness = std::min(m, y) - c, greenness = std::min(c, y) - m, blueness = std::min(c, m) - y;
    const int cyanness = c - std::max(m, y), magentaness = m - std::max(c, y),
              yellowness = y - std::max(c, m);
    // {255, 128, 0} has the inks 0, 127 and 255, so redness is 127 and yellowness 128. The first
    // three strengths are 127 - 128 = -1, 2 * 127 = 254 and 128 - 127 = 1, and after the threshold
    // of 15 just the middle one acts, with 239.
    const int strengths[]{redness - std::abs(m - y),     2 * std::min(redness, yellowness),
                          yellowness - std::abs(c - m),  2 * std::min(greenness, yellowness),
                          greenness - std::abs(c - y),   2 * std::min(greenness, cyanness),
                          cyanness - std::abs(m - y),    2 * std::min(blueness, cyanness),
                          blueness - std::abs(c - m),    2 * std::min(blueness, magentaness),
                          magentaness - std::abs(c - y), 2 * std::min(redness, magentaness)};
    // Takes the nearest sector and its two neighbours. Near red `i` can be -1 or run up to 13, so
    // the index is wrapped round the circle.
    for (int i = int(2 * hue + 0.5f) - 1, end = i + 3; i < end; ++i) {
      const int sector = (i + 12) % 12;
      pixel.add(strengths[sector] - (sizeof(Sample) == 1 ? 15 : 3840), &grid[sector * 6]);
    }
    return pixel.result();
  }
};

template <class Sample, class Grid>
void expectPlainRules() {
  // The fixed seed repeats the same grids and rows in each run, so the printed round is enough to
  // find a failure again.
  std::mt19937 random(5);
  for (int round = 0; round < 40; ++round) {
    Grid grid{};
    for (std::int16_t& percent : grid) percent = random() % 3 ? 0 : std::int16_t(int(random() % 300) - 150);
    constexpr int width = 700;
    std::vector<Sample> row(3 * width), expected(3 * width);
    // About one sample in eight is 0 or full, which brings up pure colours and equal channels,
    // where the choice of sector is most delicate.
    for (Sample& sample : row) sample = Sample(random() % 8 ? random() : random() % 2 * full<Sample>);
    // Reference doesn't merge colours itself. It gets the merged grid, while the layer gets the
    // plain one.
    Grid gains = grid;
    if constexpr (std::is_same_v<Grid, Cm12Grid>) gains = mergeCm12Adjustments(grid);
    for (int x = 0; x < width; ++x) {
      const auto color = Reference<Sample>::corrected(gains, {row[x], row[width + x], row[2 * width + x]});
      for (int channel = 0; channel < 3; ++channel) expected[channel * width + x] = color[channel];
    }
    CorrectionLayer(grid).correctRow<Sample>(row);
    ASSERT_EQ(row, expected) << round;
  }
}

TEST(CorrectionLayer, FollowsThePlainRulesForAllColours) {
  expectPlainRules<std::uint8_t, Cm6Grid>();
  expectPlainRules<std::uint16_t, Cm6Grid>();
  expectPlainRules<std::uint8_t, Cm12Grid>();
  expectPlainRules<std::uint16_t, Cm12Grid>();
}

// The row covers x from 10 to 14 at y = 6. The expected weights are 0, 127, 255, 127 and 0, and
// each step of weight takes 256 from a full red, so 65535 - 255 * 256 = 255 is left in the middle.
TEST(CorrectionLayer, ActsByTheWeightsOfItsMask) {
  const auto mask = std::make_shared<const MaskRegion>(Rect{11, 5, 14, 8}, 2);
  const CorrectionLayer layer(gridWith(red, cyan, 100), mask);
  std::vector<std::uint16_t> row(15), others;
  std::fill_n(row.begin(), 5, 65535);
  others = row;
  layer.correctRow<std::uint16_t>(row, {10, 6});
  // Even the full weight of 255 leaves a trace of the old colour.
  EXPECT_THAT(std::vector(row.begin(), row.begin() + 5),
              testing::ElementsAre(65535, 65535 - 127 * 256, 255, 65535 - 127 * 256, 65535));
  // The bottom edge of the mask, y = 8, is already outside.
  layer.correctRow<std::uint16_t>(others, {10, 8});
  EXPECT_EQ(others[1], 65535);

  std::vector<std::uint8_t> bytes{255, 255, 255, 0, 0, 0, 0, 0, 0};
  layer.correctRow<std::uint8_t>(bytes, {10, 6});
  EXPECT_THAT(bytes, testing::ElementsAre(255, 128, 0, 0, 0, 0, 0, 0, 0));
}

}  // namespace
