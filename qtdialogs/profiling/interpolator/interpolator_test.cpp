/*
 * Tests the smoothing table and the inversion of a grid interpolation. The inversion gets
 * functions sampled on 9 nodes per side and has to return the inputs that lead to a given output,
 * or the nearest point on the faces when there are none.
 */
#include <gmock/gmock.h>

#include <random>

#include "imaging/numbers/vector3.h"
#include "qtdialogs/profiling/interpolator/optimum_smoothing.h"
#include "qtdialogs/profiling/interpolator/reverse_lookup.h"

namespace {

constexpr GridBox<3> unitBox{{0, 0, 0}, {1, 1, 1}};

template <class Function>
CblDataInterpolator<3> sampledFunction(const Function& function) {
  CblDataInterpolator<3> interpolator({unitBox, 9});
  // The old value is ignored; only the node's position counts.
  interpolator.resetValues([&](auto, const Vector3& input) { return function(input); });
  return interpolator;
}

}  // namespace

TEST(OptimumSmoothing, BlendsItsTableOverLogarithms) {
  // Comparing logarithms makes the tolerance relative to the size of the factor.
  EXPECT_NEAR(std::log10(optimumSmoothing(3, 1000, 0.0005)), -4.75, 1e-9);
  EXPECT_NEAR(std::log10(optimumSmoothing(1, 4, 1)), -3.3, 1e-9);
}

TEST(ReverseLookup, UndoesTheInterpolationAlsoOnSharedFaces) {
  const auto forward = sampledFunction([](const Vector3& p) {
    return Vector3{p[0] * p[0] + p[0] + p[1] / 3, p[1] - p[2] * p[0] / 3, std::exp(p[2]) + p[0] / 4};
  });
  const ReverseLookup reverse(forward, unitBox);
  std::mt19937 random(1);
  std::uniform_real_distribution<double> part(0, 1);
  // These lie on borders where several simplexes meet: corners of the box, a node, and with 0.3
  // three times the diagonal of a cell. Each must still be found just once.
  std::vector<Vector3> inputs{{0, 0, 0}, {1, 1, 1}, {0.5, 0.25, 0.75}, {0.3, 0.3, 0.3}};
  while (inputs.size() < 200) inputs.push_back({part(random), part(random), part(random)});
  for (const Vector3& input : inputs) {
    // The target comes from the interpolation and not from the function itself, so the error of
    // sampling doesn't enter the tight tolerance.
    const std::vector<Vector3> found = reverse.exactInputs(forward.interpolate(input), 4);
    ASSERT_EQ(found.size(), 1U);
    EXPECT_LT(vec3Distance(found.front(), input), 1e-9);
  }
}

TEST(ReverseLookup, FindsBothSidesOfAFold) {
  // The sampled interpolator is a temporary, so the lookup has to keep what it needs. The fold at
  // 0.5 falls on a node, which makes the interpolation exact there.
  const ReverseLookup reverse(sampledFunction([](const Vector3& p) {
                                return Vector3{std::abs(p[0] - 0.5), p[1], p[2]};
                              }),
                              unitBox);
  const std::vector<Vector3> found = reverse.exactInputs({0.2, 0.4, 0.7}, 4);
  ASSERT_EQ(found.size(), 2U);
  EXPECT_NEAR(found[0][0], 0.3, 1e-9);
  EXPECT_NEAR(found[1][0], 0.7, 1e-9);
}

TEST(ReverseLookup, GoesToTheNearestFaceEdgeOrCorner) {
  const ReverseLookup reverse(sampledFunction([](const Vector3& p) { return p; }), unitBox);
  // With the identity, clamping gives the nearest point. The targets leave the box along one, two
  // and three axes, and so end on a face, an edge and a corner.
  for (const Vector3& target : {Vector3{-0.5, 0.33, 0.71}, {0.41, 3, -2}, {2, 2, -9}}) {
    Vector3 clipped = target;
    for (double& part : clipped) part = std::clamp(part, 0.0, 1.0);
    EXPECT_TRUE(reverse.exactInputs(target, 4).empty());
    EXPECT_LT(vec3Distance(reverse.nearestOnFaces(target).value().input, clipped), 1e-9);
  }
  // NaN has no nearest point, so the result must be empty.
  EXPECT_FALSE(reverse.nearestOnFaces({NAN, 0, 0}));
}
