#include "imaging/numbers/vector3.h"

#include <gmock/gmock.h>

#include "imaging/numbers/minimise.h"

using testing::DoubleNear;
using testing::Pointwise;

TEST(Vector3, AMotionTakesBothEndsOfASegmentAlong) {
  const Vector3 head{90, 3, -2}, tail{5, -1, 4}, newHead{70, 30, 9}, newTail{20, -8, 1};
  const AffineMotion motion = affineFromSegments(head, tail, newHead, newTail);
  EXPECT_THAT(motion(head), Pointwise(DoubleNear(1e-9), newHead));
  EXPECT_THAT(motion(tail), Pointwise(DoubleNear(1e-9), newTail));
  EXPECT_THAT(mat3RotationScale({1, 0, 0}, {0, 2, 0}),
              Pointwise(DoubleNear(1e-12), Matrix3{0, -2, 0, 2, 0, 0, 0, 0, 2}));
}

TEST(Vector3, PointsOnALineGiveNoPlane) {
  EXPECT_DOUBLE_EQ(planeValue(*planeFromPoints({0, 0, 1}, {3, 0, 1}, {0, 2, 1}), {7, 7, 5}), 4);
  EXPECT_FALSE(planeFromPoints({0, 0, 0}, {1, 1, 1}, {2, 2, 2}));
}

TEST(Minimise, FollowsANarrowBentValley) {
  const auto valley = [](const Vector3& p) {
    return 1 + std::pow(p[0] - 1, 2) + 100 * std::pow(p[1] - p[0] * p[0], 2) + std::pow(p[2] + 20, 2);
  };
  const SearchPoint found = powellMinimise(valley, {-2, 3, 40}, 1e-9, 100);
  EXPECT_THAT(found.point, Pointwise(DoubleNear(1e-3), Vector3{1, 1, -20}));
  EXPECT_EQ(found.value, valley(found.point));
}
