/*
 * Pins the model's own white to known values, then sends colours from L*a*b* to J, a, b and back
 * to show that toJab and fromJab undo each other.
 */
#include "qtdialogs/profiling/color/appearance_model.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::Pointwise;

TEST(AppearanceModel, WhiteKeepsATraceOfItsColour) {
  EXPECT_THAT(CblAppearanceModel(connectionWhite).toJab(connectionWhite),
              Pointwise(DoubleNear(0.01), Vector3{100, -0.56, 1.35}));
}

TEST(AppearanceModel, ColoursComeBackAlsoBeyondTheRealOnes) {
  // This white is bluish and differs from connectionWhite, so the model's white isn't the
  // reference of L*a*b* here.
  const CblAppearanceModel model(labToXyz({93, 1, -5}));
  for (const Vector3& lab : {Vector3{0, 0, 0},
                             {50, 0, 0},
                             {30, 70, -110},
                             {90, -20, 100},
                             {55, -90, -10},
                             {45, 80, 5},
                             {5, -128, 127},
                             {100, 127, -128}}) {
    EXPECT_THAT(xyzToLab(model.fromJab(model.labToJab(lab))), Pointwise(DoubleNear(1e-5), lab));
  }
}
