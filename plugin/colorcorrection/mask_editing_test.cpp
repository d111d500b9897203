/*
 * Checks mask editing mostly by round trips: a shape goes into a mask and must be shown where it
 * was drawn, and what was added or inverted must come out again. Strokes are compared with the
 * union of their single dabs. The name test saves masks in a temporary store, because a name only
 * counts as taken once a mask is stored under it.
 */
#include "colorcorrection/mask_editing.h"

#include <gtest/gtest.h>
#include <set>

#include "imaging/geometry/test_region.h"
#include "platform/files/temporary_file.h"

namespace {

TEST(MaskEditing, AShapeIsShownWhereItWasDrawnAndMovedInEveryOrientationAndZoom) {
  for (int code = 1; code <= 8; ++code) {
    const PreviewGeometry zoomed{
        {0, 0, 400, 300}, {1, 1, 2, 1.5}, true, orientationEntry(orientationFromExifCode(code))};
    const MaskPlacement seen = maskPlacementAsSeen(zoomed, {0, 0, 4, 3});
    const StoredMask mask = maskOfShape(Region({20, 30, 70, 50}), seen);
    // The grid is that of the upright picture, so it is the same for all eight orientations.
    EXPECT_EQ(mask.reference, (Rect{0, 0, 800, 600}));
    EXPECT_EQ(placeStoredMask(mask, seen.orientation, seen.picture), Region({20, 30, 70, 50})) << code;
    EXPECT_EQ(placeStoredMask(moveMask(mask, {7, -3}, seen), seen.orientation, seen.picture),
              Region({27, 27, 77, 47}))
        << code;
  }
}

TEST(MaskEditing, ACoarseShapeTakesNothingFromAFineMask) {
  const StoredMask fine{{0, 0, 400, 400}, Region({1, 1, 2, 2})},
      coarse{{0, 0, 100, 100}, Region({50, 50, 60, 60})};
  // The coarse grid is four times as wide per pixel, so 50 to 60 becomes 200 to 240. The fine
  // mask's single pixel would be lost if the grids were matched the other way.
  EXPECT_EQ(addToMask(fine, coarse).region, fine.region | Region({200, 200, 240, 240}));
  EXPECT_EQ(subtractFromMask(addToMask(coarse, fine), coarse), fine);
  EXPECT_EQ(invertMask(invertMask(fine)), fine);
  // Right and bottom edges are exclusive, so 399 is the last pixel of the grid.
  EXPECT_TRUE(covers(invertMask(fine).region, {399, 399}));
}

TEST(MaskEditing, AStrokeIsItsDabs) {
  EXPECT_EQ(brushStroke({}, {}, 4).bounds(), (Rect{-4, -4, 4, 4}));
  // Row 3 of this dab ends before x = 3, so its corner is round.
  EXPECT_FALSE(covers(brushStroke({}, {}, 4), {3, 3}));
  Region dabs;
  // Multiplies before it divides, as the stroke does, so that both cut the same fractions off y.
  for (int x = 0; x <= 10; ++x) dabs |= brushStroke({x, -x * 3 / 10}, {x, -x * 3 / 10}, 4);
  EXPECT_EQ(brushStroke({}, {10, -3}, 4), dabs);
}

TEST(MaskEditing, ANewMaskNeverTakesTheNameOfAnother) {
  TemporaryFile file("masks.prf");
  TaggedRecordFile store;
  store.open(file.path());
  // 63 letters and the closing zero fill the name field completely.
  for (const std::string& name : {std::string("Maske_1"), std::string(63, 'x')}) {
    ASSERT_TRUE(saveStoredMask(store, correctionMaskType, name, {{0, 0, 9, 9}, {}}));
  }
  EXPECT_EQ(uniqueMaskName(store, correctionMaskType, "Maske_1"), "Maske_1+");
  EXPECT_EQ(uniqueMaskName(store, correctionMaskType, std::string(70, 'x')), std::string(62, 'x') + "+");

  // Whoever draws a sky in every picture calls it so each time.
  std::set<std::string> skies;
  // The names run from "Himmel" over "Himmel+" and "Himmel+2" to "Himmel+99".
  for (int picture = 0; picture < 100; ++picture) {
    const std::string name = uniqueMaskName(store, correctionMaskType, "Himmel");
    EXPECT_TRUE(skies.insert(name).second) << name;
    ASSERT_TRUE(saveStoredMask(store, correctionMaskType, name, {{0, 0, 9, 9}, {}}));
  }
}

}  // namespace
