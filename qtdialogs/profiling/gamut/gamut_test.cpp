/*
 * Tests gamuts on artificial balls whose radius and dent are known, so that the expected places
 * can be worked out by hand.
 */
#include "qtdialogs/profiling/gamut/gamut.h"

#include <gtest/gtest.h>

#include "qtdialogs/profiling/gamut/axis_mapping.h"

namespace {

/// A ball about the centre whose white is the top, with a hollow at the side of positive a.
CblGamut dentedBall(double radius, double dent, double resolution = 9) {
  // Turns the grey diagonal of the RGB cube onto the lightness axis, which brings white to the top
  // and black to the bottom.
  const Matrix3 upright = mat3RotationScale({1, 1, 1}, {1, 0, 0});
  const auto onBall = [&](const Vector3& rgb) {
    const Vector3 way = vec3StepToward({}, multiplyMatrix3Vector(upright, rgb - Vector3{0.5, 0.5, 0.5}), 1);
    // The dent is deepest at positive a, where 45 - 15 leaves 30, and has practically vanished on
    // the opposite side.
    return gamutCentre + (radius - dent * std::exp(-4 * vec3DistanceSquared(way, {0, 1, 0}))) * way;
  };
  return CblGamut::ofDevice(onBall, resolution);
}

}  // namespace

TEST(Gamut, FollowsAHollowThatAConvexHullWouldBridge) {
  const CblGamut gamut = dentedBall(45, 15, 4);
  EXPECT_NEAR(gamut.surface().radialSurface({50, 100, 0})[1], 30, 3);  // A bridge is at 34.4.
  EXPECT_NEAR(gamut.surface().relativeRadius({50, 0, -90}), 2, 0.02);
  const auto crossings = gamut.surface().intersectLine({50, 0, 0}, {50, 10, 0});
  ASSERT_TRUE(crossings);
  // The line moves 10 per unit: -45 / 10 on the round side, and 30 / 10 in the hollow.
  EXPECT_NEAR(crossings->first, -4.5, 0.1);
  EXPECT_NEAR(crossings->last, 3, 0.3);
  // This line runs 50 above the centre, past the top at 45.
  EXPECT_FALSE(gamut.surface().intersectLine({100, 0, 0}, {100, 10, 0}));
}

TEST(Gamut, GreysAreFittedIntoASmallerRangeAndALargerOne) {
  const CblGamut small = dentedBall(35, 0), large = dentedBall(48, 0);
  for (const auto& [from, to] : {std::pair(&small, &large), std::pair(&large, &small)}) {
    const AxisMapping axis(*from, *to);
    EXPECT_LT(vec3Distance(axis(from->top()), to->top()), 1);
    EXPECT_LT(vec3Distance(axis(from->bottom()), to->bottom()), 1);
    EXPECT_LT(vec3Distance(axis(gamutCentre), gamutCentre), 1);
  }
}
