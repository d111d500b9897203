#include "imaging/geometry/region.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Region, CombinesRectangles) {
  const Region a(Rect{0, 0, 10, 10}), b(Rect{5, 5, 15, 15});
  EXPECT_THAT((a | b).rects(), ElementsAre(Rect{0, 0, 10, 5}, Rect{0, 5, 15, 10}, Rect{5, 10, 15, 15}));
  EXPECT_THAT((a & b).rects(), ElementsAre(Rect{5, 5, 10, 10}));
  EXPECT_THAT((a - b).rects(), ElementsAre(Rect{0, 0, 10, 5}, Rect{0, 5, 5, 10}));
  EXPECT_EQ((a | b) - b, a - b);
  EXPECT_TRUE((a - a).isEmpty());
  EXPECT_TRUE(Region(Rect{5, 5, 5, 9}).isEmpty());
  EXPECT_EQ(a & Region(Rect{20, 20, 30, 30}), Region());
}

TEST(Region, Moves) {
  Region region(Rect{0, 0, 4, 2});
  region.offset(3, -1);
  EXPECT_EQ(region.bounds(), (Rect{3, -1, 7, 1}));
}

TEST(Region, FillsPolygonsByWinding) {
  const Point square[] = {{2, 1}, {2, 5}, {6, 5}, {6, 1}};
  EXPECT_EQ(Region::fromPolygon(square), Region(Rect{2, 1, 6, 5}));
  // The inner square runs round the same way, so it stays filled.
  const Point spiral[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}, {3, 3}, {6, 3}, {6, 6}, {3, 6}, {3, 3}};
  EXPECT_EQ(Region::fromPolygon(spiral), Region(Rect{0, 0, 9, 9}));
  const Point triangle[] = {{0, 0}, {4, 4}, {0, 4}};
  EXPECT_THAT(Region::fromPolygon(triangle).rects(),
              ElementsAre(Rect{0, 1, 1, 2}, Rect{0, 2, 2, 3}, Rect{0, 3, 3, 4}));
  EXPECT_TRUE(Region::fromPolygon(std::span(square, 2)).isEmpty());
}

TEST(Region, BecomesAMask) {
  const Region region = Region(Rect{2, 2, 9, 4}) - Region(Rect{4, 3, 5, 9});
  std::vector<std::uint8_t> samples(20);
  const ImageView<std::uint8_t> mask(samples.data(), 4, 5, 1);
  region.fillMask(mask, {1, 0});
  EXPECT_THAT(mask.row(2), ElementsAre(0, 255, 255, 255, 255));
  EXPECT_THAT(mask.row(3), ElementsAre(0, 255, 255, 0, 255));
}
