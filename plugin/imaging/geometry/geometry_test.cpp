/*
 * Checks quads and the mapping between image and preview with numbers that can be followed by
 * hand. The quad tests share one upright rectangle and name its corners by index, clockwise from
 * the top left. The preview tests map a rectangle or point one way and mostly back again, for
 * plain, zoomed, turned and degenerate views.
 */
#include <gtest/gtest.h>

#include "imaging/geometry/preview_geometry.h"
#include "imaging/geometry/quad.h"

namespace {

// It spans 2 to 10 across and 1 to 5 down, with its centre at (6, 3).
constexpr DoubleRect rect{2, 1, 8, 4};

void expectNear(DoublePoint actual, DoublePoint expected) {
  EXPECT_NEAR(actual.x, expected.x, 1e-9);
  EXPECT_NEAR(actual.y, expected.y, 1e-9);
}

}  // namespace

TEST(Quad, FitsTheRectangleItCameFrom) {
  for (const double degrees : {0, 10, -30, 44}) {
    // Turning about the rectangle's own centre keeps the fitted position and size unchanged, so
    // only the angle may differ.
    const Quad turned = rotateQuadAbout(quadFromRect(rect), degreesToRadians(degrees), {6, 3});
    const RotatedRect fitted = fitRotatedRectToQuad(turned);
    EXPECT_NEAR(fitted.angle, degreesToRadians(degrees), 1e-12);
    expectNear({fitted.rect.x, fitted.rect.y}, {rect.x, rect.y});
    expectNear({fitted.rect.width, fitted.rect.height}, {rect.width, rect.height});
    for (std::size_t i = 0; i < 4; ++i) expectNear(fitted.corners[i], turned[i]);
  }
}

TEST(Quad, MapsTheUnitSquareOntoItself) {
  const Quad quad{{{0, 0}, {10, 1}, {14, 12}, {-1, 8}}};
  const QuadMapping mapping = buildQuadMapping(quad).value();
  const Quad corners = mapUnitPointsToQuad(mapping, quadFromRect({0, 0, 1, 1}));
  for (std::size_t i = 0; i < 4; ++i) expectNear(corners[i], quad[i]);
  // Only the first point is set and read; the other three are zero.
  expectNear(mapUnitPointsToQuad(mapping, {{{0.5, 0.5}}})[0], quadCenter(quad));
  // These four corners lie on one line, so no mapping exists.
  EXPECT_FALSE(buildQuadMapping({{{0, 0}, {1, 1}, {3, 3}, {2, 2}}}));
}

TEST(Quad, TellsInsideFromOutside) {
  const Quad quad = quadFromRect(rect);
  EXPECT_TRUE(isPointInQuad({2, 1}, quad));
  // Points on an edge count as inside; this one lies on the bottom edge, the next just below it.
  EXPECT_TRUE(isPointInQuad({5, 5}, quad));
  EXPECT_FALSE(isPointInQuad({5, 5.01}, quad));
  // With the last argument true, the corners are accepted in reverse order only.
  EXPECT_TRUE(isPointInQuad({5, 3}, {quad[3], quad[2], quad[1], quad[0]}, true));
  EXPECT_FALSE(isPointInQuad({5, 3}, quad, true));
  // Corner 2 is (10, 5), about 4.24 away from the first point and 5 from the second, which is
  // already too far.
  EXPECT_EQ(findNearestQuadCorner({13, 8}, quad), 2);
  EXPECT_EQ(findNearestQuadCorner({13, 9}, quad), std::nullopt);
  EXPECT_TRUE(isQuadInsideRect(quad, rect));
  // The corners of an empty quad are all (0, 0), outside the rectangle.
  EXPECT_FALSE(isQuadInsideRect({}, rect));
}

TEST(Quad, MirroringExchangesCorners) {
  const Quad quad = quadFromRect(rect);
  EXPECT_EQ(quadFromRect(rect, true), (Quad{quad[1], quad[0], quad[3], quad[2]}));
  EXPECT_EQ(quadFromRect(rect, false, true), (Quad{quad[3], quad[2], quad[1], quad[0]}));
  EXPECT_EQ(quadFromRect(rect, false, false, true), (Quad{quad[3], quad[0], quad[1], quad[2]}));
}

TEST(PreviewGeometry, MapsRectangles) {
  // Eight units across 400 pixels make 50 pixels per unit, so the left edge 2 lands at 100 and the
  // right edge 6 at 300.
  const PreviewGeometry whole{{0, 0, 400, 300}, {0, 0, 8, 6}, false, {}};
  EXPECT_EQ(imageRectToPreviewRect({2, 1.5, 4, 3}, whole, Oriented::no), (Rect{100, 75, 300, 225}));
  EXPECT_EQ(previewRectToImageRect({100, 75, 300, 225}, whole, Oriented::no), (DoubleRect{2, 1.5, 4, 3}));

  // The view begins at (1, 1) with 100 pixels per unit. A left edge at 0.5 gives -50, as the
  // result isn't clipped to the preview.
  const PreviewGeometry zoomed{{0, 0, 200, 200}, {1, 1, 2, 2}, true, {}};
  EXPECT_EQ(imageRectToPreviewRect({0.5, 1, 1, 1}, zoomed, Oriented::no), (Rect{-50, 0, 50, 100}));
}

TEST(PreviewGeometry, FollowsTheOrientation) {
  // The turn exchanges the sides, at 100 pixels per unit. Image y runs from right to left, so 0 to
  // 2 becomes 300 to 100, and image x runs downwards.
  const OrientationEntry turned = orientationEntry(0, 0, 1);
  const PreviewGeometry preview{previewArea({0, 0, 300, 400}, turned), {0, 0, 4, 3}, false, turned};
  const Rect shown = imageRectToPreviewRect({0, 0, 1, 2}, preview, Oriented::yes);
  EXPECT_EQ(shown, (Rect{100, 0, 300, 100}));
  EXPECT_EQ(previewRectToImageRect(shown, preview, Oriented::yes), (DoubleRect{0, 0, 1, 2}));
  EXPECT_EQ(imagePointToPreviewPoint({1, 1}, preview), (Point{200, 100}));
  EXPECT_EQ(previewPointToImagePoint({200, 100}, preview), (DoublePoint{1, 1}));
}

TEST(PreviewGeometry, SurvivesEmptyAndHugeViews) {
  const PreviewGeometry nothing{};
  EXPECT_EQ(imageRectToPreviewRect({1, 1, 1, 1}, nothing, Oriented::yes), Rect{});
  EXPECT_EQ(previewRectToImageRect({1, 1, 2, 2}, nothing, Oriented::yes), DoubleRect{});
  // The scale of 4e11 pixels per unit takes the edges far beyond an int. They must be limited so
  // that even their difference, the width, doesn't overflow.
  const PreviewGeometry deep{{0, 0, 400, 300}, {0, 0, 1e-9, 1e-9}, true, {}};
  const Rect huge = imageRectToPreviewRect({-1, -1, 2, 2}, deep, Oriented::yes);
  EXPECT_LT(huge.left, -100'000'000);
  EXPECT_GT(rectWidth(huge), 0);
}
