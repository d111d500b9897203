#include "platform/geometry.h"

#include <gtest/gtest.h>

namespace {

constexpr Rect square(int left, int top, int size) {
  return {left, top, left + size, top + size};
}

TEST(Geometry, MovesRectanglesIntoBounds) {
  const Rect bounds = square(0, 0, 200);
  EXPECT_EQ(moveRectInside(square(-10, 190, 50), bounds), square(0, 150, 50));
  EXPECT_EQ(moveRectInside(square(5, 5, 300), bounds), square(0, 0, 300));
}

TEST(Geometry, ClipsAndCompares) {
  EXPECT_EQ(clipRectTo(square(0, 0, 10), square(5, -5, 10)), (Rect{5, 0, 10, 5}));
  EXPECT_LT(rectWidth(clipRectTo(square(0, 0, 10), square(20, 0, 10))), 0);
  EXPECT_EQ(pinPointInRect({50, -3}, square(0, 0, 10)), (Point{9, 0}));
  EXPECT_EQ(pinPointInRect({50, 50}, square(10, 10, 0)), (Point{10, 10}));
  EXPECT_TRUE(rectInsideRect(square(0, 0, 10), square(0, 0, 10)));
  EXPECT_FALSE(rectInsideRect(square(0, 1, 10), square(0, 0, 10)));
}

TEST(Geometry, StaysWithinSixteenBits) {
  EXPECT_EQ(rectToShortRect({-70000, 5, 40000, 32767}), (ShortRect{5, -32768, 32767, 32767}));
}

TEST(Geometry, IntersectsImageRectangles) {
  const DoubleRect rect{0, 0, 10, 10};
  EXPECT_EQ(intersectRectDouble(rect, {5, 5, 10, 10}), (DoubleRect{5, 5, 5, 5}));
  EXPECT_EQ(intersectRectDouble(rect, {10, 0, 5, 5}), DoubleRect{});
  EXPECT_EQ(shrinkRectDouble({0, 0, 10, 20}, 0.2, 0.1), (DoubleRect{1, 1, 8, 18}));
}

}  // namespace
