/*
 * Checks bitmaps and the measurements on them with small pictures whose results can be worked out
 * by hand. Pictures are painted with the fill functions, so a fault there also shows in the
 * stretching and statistics tests. Many checks count the pixels of one colour or read single
 * pixels; the histogram tests look at single bins instead.
 */
#include "imaging/bitmap.h"

#include <gmock/gmock.h>

#include <numbers>

#include "imaging/statistics/bitmap_statistics.h"

using testing::ElementsAre;

namespace {

constexpr RgbColor red{255, 0, 0}, white{255, 255, 255}, black;

/// Every pixel has its column as red and its row as green value.
Bitmap coordinates(int width, int height, int bitsPerPixel) {
  // Width and height must not exceed 256, or the coordinates no longer fit into a byte and colours
  // repeat.
  Bitmap bitmap(width, height, bitsPerPixel);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x)
      fillBitmapRect(bitmap, {x, y, x + 1, y + 1}, {std::uint8_t(x), std::uint8_t(y), 0});
  }
  return bitmap;
}

int countColor(const Bitmap& bitmap, RgbColor color) {
  int count = 0;
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) count += bitmap.color(x, y) == color;
  }
  return count;
}

}  // namespace

TEST(Bitmap, RefusesWhatItCantHold) {
  // Rows are padded to multiples of four bytes: 5 bytes become 8, 3 become 4, and 40 stay.
  EXPECT_EQ(Bitmap(5, 3, 8).rowBytes(), 8);
  EXPECT_EQ(Bitmap(1, 3, 24).rowBytes(), 4);
  EXPECT_EQ(Bitmap(10, 3, 32).rowBytes(), 40);
  EXPECT_TRUE(Bitmap(10, 3, 16).isEmpty());
  EXPECT_TRUE(Bitmap(0, 3, 24).isEmpty());
  EXPECT_TRUE(Bitmap(10, -3, 24).isEmpty());
}

TEST(Bitmap, FillsOnlyInside) {
  for (const int bits : {24, 32}) {
    Bitmap bitmap(10, 10, bits);
    // Clipping leaves columns 0 to 2 and rows 8 to 9, which makes 6 of the 100 pixels.
    fillBitmapRect(bitmap, {-5, 8, 3, 99}, red);
    EXPECT_EQ(countColor(bitmap, red), 6);
    EXPECT_EQ(countColor(bitmap, black), 94);
  }
}

TEST(Bitmap, StretchAveragesAndInterpolates) {
  Bitmap stripes(8, 8, 24);
  // Every other column is white, so each 2 by 2 block averages 127.5, which rounds up to 128.
  for (int x = 0; x < 8; x += 2) fillBitmapRect(stripes, {x, 0, x + 1, 8}, white);
  Bitmap smaller(4, 4, 24);
  stretchDibIntoDib(stripes, stripes.bounds(), smaller, smaller.bounds());
  EXPECT_EQ(countColor(smaller, {128, 128, 128}), 16);

  const Bitmap source = coordinates(5, 4, 32);
  Bitmap same(5, 4, 32);
  stretchDibIntoDib(source, source.bounds(), same, same.bounds());
  // Stretching to the same size must be exact; the comparison covers all bytes, alpha included.
  EXPECT_EQ(same, source);

  Bitmap edge(1, 2, 24), wide(4, 4, 24);
  fillBitmapRect(edge, {0, 0, 1, 1}, white);
  // The source is one column wide, so only the rows matter. Their centres fall at -0.25, 0.25,
  // 0.75 and 1.25 in source rows, which gives 255, 191, 64 and 0.
  stretchDibIntoDib(edge, edge.bounds(), wide, {-2, 0, 9, 4});  // reaches beyond both sides
  EXPECT_THAT(
      (std::array{wide.color(0, 0).red, wide.color(3, 1).red, wide.color(0, 2).red, wide.color(3, 3).red}),
      ElementsAre(255, 191, 64, 0));
}

TEST(BitmapStatistics, CountsHistograms) {
  Bitmap bitmap(2, 1, 24);
  fillBitmapRect(bitmap, {0, 0, 1, 1}, {10, 20, 60});
  const auto greenOnly = [](int, int green, int) { return green; };
  DibHistograms histograms;
  buildDibHistograms(bitmap, {{0, 0, 1, 9}}, false, greenOnly, histograms);
  // The second call adds to the same histograms. Its pixel is black and read as a negative, so it
  // lands in bin 255 of each.
  buildDibHistograms(bitmap, {{1, 0, 2, 9}}, true, greenOnly, histograms);
  for (const auto& [counts, level] : {std::pair{histograms.red, 10},
                                      {histograms.green, 20},
                                      {histograms.blue, 60},
                                      {histograms.average, 30},
                                      {histograms.luminance, 20}}) {
    EXPECT_EQ(counts[std::size_t(level)], 1);
    EXPECT_EQ(counts[255], 1);
  }
}

TEST(BitmapStatistics, SortsBySaturationAndHue) {
  using Histograms = SaturationHistograms;
  const std::tuple<RgbColor, Histograms::Class, std::size_t> cases[] = {
      {{200, 0, 0}, Histograms::red, 6},      {{200, 200, 0}, Histograms::yellow, 6},
      {{0, 200, 0}, Histograms::green, 6},    {{0, 200, 200}, Histograms::cyan, 6},
      {{0, 0, 200}, Histograms::blue, 6},     {{200, 0, 200}, Histograms::magenta, 6},
      {{100, 100, 100}, Histograms::cyan, 0},
  };
  for (const auto& [color, hue, bin] : cases) {
    Bitmap bitmap(1, 1, 32);
    fillDib(bitmap, color);
    Histograms histograms(10);
    buildSaturationHistograms(bitmap, {bitmap.bounds()}, true, 60, 140, histograms);
    // The means of these colours lie between 66 and 134, so this second band must add nothing to
    // the counts of 1.
    buildSaturationHistograms(bitmap, {bitmap.bounds()}, true, 0, 59, histograms);
    EXPECT_EQ(histograms.classCounts[hue], 1);
    EXPECT_EQ(histograms.histograms[hue][bin], 1);
  }
}

TEST(BitmapStatistics, FindsExtremesInsideTheBorder) {
  Bitmap bitmap = coordinates(100, 100, 24);
  // Ten percent of 100 takes 5 pixels off each side and leaves columns and rows 5 to 94.
  const MeasuredArea area{shrinkByBorder(bitmap.bounds(), 10)};
  EXPECT_EQ(findDibExtremeSum(bitmap, area, false), 5 + 5);
  EXPECT_EQ(findDibExtremeSum(bitmap, area, true), 94 + 94);
  EXPECT_EQ(findDibExtremeSum(bitmap, {}, false), 765);
  // Both (6, 5) and (5, 6) have the sum 11, and the lower row comes last. A sum of 9 can't occur,
  // as the smallest inside the border is 10.
  EXPECT_EQ(findDibPixelBySum(bitmap, area, 11), (DibPixel{{5, 6, 0}, {5, 6}}));
  EXPECT_EQ(findDibPixelBySum(bitmap, area, 9), std::nullopt);
  markDibPixelsBySum(bitmap, area, 11);
  EXPECT_EQ(countColor(bitmap, white), 2);
}
