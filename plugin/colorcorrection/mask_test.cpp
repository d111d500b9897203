/*
 * The tests follow masks from their stored records to the weights that a correction reads. Weights
 * are compared with fixed rows and with a slow count of steps around each pixel. The store tests
 * write into a temporary file, check the exact layout of a record, and damage it in many ways to
 * see it refused. The last group turns, scales and outlines regions, with areas away from the
 * origin and coordinates far beyond sixteen bits.
 */
#include <gmock/gmock.h>

#include "colorcorrection/mask_editing.h"
#include "colorcorrection/mask_region.h"
#include "colorcorrection/stored_mask.h"
#include "imaging/geometry/test_orientation.h"
#include "imaging/geometry/test_region.h"
#include "platform/byte_reader.h"
#include "platform/files/temporary_file.h"

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

/// It has a hole, a notch and a part of its own.
Region oddRegion() {
  // The notch opens at the top edge, and columns 30 to 32 separate the strip on the right. Row 10
  // crosses three runs: 3 to 10, 14 to 30 and 33 to 36.
  return (Region(Rect{3, 2, 30, 25}) - Region(Rect{10, 8, 14, 12}) - Region(Rect{20, 2, 22, 9})) |
         Region(Rect{33, 10, 36, 40});
}

std::vector<std::uint8_t> weightsOfRow(const MaskRegion& mask, int y, int first, int count) {
  // Starting from 99, which no expected row contains, shows a pixel that was never written.
  std::vector<std::uint8_t> weights(std::size_t(count), 99);
  mask.weightsFrom({first, y}, weights);
  return weights;
}

TEST(MaskRegion, RisesFromTheEdgeToFullWeight) {
  const MaskRegion soft(Rect{0, 0, 100, 100}, 10), hard(Rect{2, 0, 4, 1}), single(Rect{2, 0, 4, 1}, 1);
  // Pixel 0 is one step from the outside, so it gets 255 * 1 / 10 = 25; pixel 9 is the first with
  // ten steps and full weight.
  EXPECT_THAT(weightsOfRow(soft, 50, -1, 13),
              ElementsAre(0, 25, 51, 76, 102, 127, 153, 178, 204, 229, 255, 255, 255));
  // Row 97 has three rows left down to the edge at 100, which is nearer than the left side: 255 *
  // 3 / 10 = 76.
  EXPECT_THAT(weightsOfRow(soft, 97, 8, 3), ElementsAre(76, 76, 76));
  EXPECT_THAT(weightsOfRow(hard, 0, 0, 6), ElementsAre(0, 0, 255, 255, 0, 0));
  EXPECT_THAT(weightsOfRow(single, 0, 0, 6), ElementsAre(0, 0, 255, 255, 0, 0));
  EXPECT_THAT(weightsOfRow(MaskRegion(Region()), 0, 0, 2), ElementsAre(0, 0));
}

TEST(MaskRegion, CountsTheStepsToTheNearestPixelOutside) {
  const Region region = oddRegion();
  // With a feather of 400 no pixel of this small region reaches the full weight, so the weights
  // show the plain distances.
  for (const int feather : {3, 8, 400}) {
    const MaskRegion mask(region, feather);
    for (int y = 0; y < 42; ++y) {
      const auto weights = weightsOfRow(mask, y, 0, 40);
      for (int x = 0; x < 40; ++x) {
        int steps = 0;
        // Steps are counted along the row and the column, never diagonally. A pixel outside fails
        // at step 0 and gets weight 0.
        while (steps < feather && covers(region, {x - steps, y}) && covers(region, {x + steps, y}) &&
               covers(region, {x, y - steps}) && covers(region, {x, y + steps}))
          ++steps;
        ASSERT_EQ(weights[std::size_t(x)], 255 * steps / feather) << x << ' ' << y << ' ' << feather;
      }
    }
  }
}

TEST(MaskRegion, DoesNotFadeAtTheEdgeOfThePicture) {
  const StoredMask around = invertMask({{0, 0, 20, 20}, Rect{4, 8, 16, 12}});
  const auto mask = placeMask(around, {.picture = {0, 0, 20, 20}, .feather = 3});
  for (const int y : {0, 19}) EXPECT_THAT(weightsOfRow(*mask, y, 0, 20), testing::Each(255));
  // The hole begins at column 4, so columns 3 and 2 are one and two steps away: 85 and 170. Column
  // 0 keeps 255 although it lies on the picture's edge.
  EXPECT_THAT(weightsOfRow(*mask, 10, 0, 5), ElementsAre(255, 255, 170, 85, 0));
}

TEST(MaskRegion, HasAFeatherInProportionToThePicture) {
  EXPECT_EQ(maskFeather(6000, 0.02, 1), 120);
  // The feather of 120 shrinks to 120 / 4 = 30 in a preview of scale 4.
  EXPECT_EQ(maskFeather(6000, 0.02, 4), 30);
  EXPECT_EQ(maskFeather(6000, 0, 1), 0);
  EXPECT_EQ(maskFeather(6000, 1, 0), 0);
}

class StoredMasks : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(store.open(file.path()), StoreStatus::open); }

  // Members are destroyed in reverse order, so the store goes before the file it has open.
  TemporaryFile file{"masks.prf"};
  TaggedRecordFile store;
};

TEST_F(StoredMasks, AreFoundByTheirNames) {
  const StoredMask first{{0, 0, 40, 40}, oddRegion()}, second{{0, 0, 40, 40}, Rect{1, 2, 3, 4}};
  EXPECT_TRUE(saveStoredMask(store, correctionMaskType, "Himmel", second));
  EXPECT_TRUE(saveStoredMask(store, correctionMaskType, "Wiese", second));
  // Saving under a known name overwrites its record, which is why just the ids 1 and 2 exist
  // afterwards.
  EXPECT_TRUE(saveStoredMask(store, correctionMaskType, "Himmel", first));
  EXPECT_THAT(store.recordIds(correctionMaskType), testing::UnorderedElementsAre(1, 2));
  EXPECT_EQ(readStoredMask(store, correctionMaskType, "Himmel"), first);
  EXPECT_EQ(readStoredMask(store, correctionMaskType, "Wiese"), second);
  EXPECT_EQ(readStoredMask(store, redEyeMaskType, "Wiese"), std::nullopt);
  EXPECT_TRUE(deleteStoredMask(store, correctionMaskType, "Wiese"));
  EXPECT_FALSE(deleteStoredMask(store, correctionMaskType, "Wiese"));
  // An empty name counts as deleted already and leaves the store as it is.
  EXPECT_TRUE(deleteStoredMask(store, correctionMaskType, ""));
  EXPECT_EQ(store.countRecords(correctionMaskType), 1);
}

using Words = std::vector<std::int32_t>;

TEST_F(StoredMasks, HaveTheirFormat) {
  const Words record{0,  0, 40, 30, 32, 1, 2,  32, 5, 6, 20, 12,  // areas, header, bounds
                     10, 6, 20, 8,  5,  8, 20, 12};
  // The rectangles are given with the lower one first, but the record holds them from top to
  // bottom. The second 32 in the header is their size, 2 * 16 bytes.
  const Region region(std::vector<Rect>{{5, 8, 20, 12}, {10, 6, 20, 8}});
  ASSERT_TRUE(saveStoredMask(store, correctionMaskType, "mask", {{0, 0, 40, 30}, region}));
  const auto bytes = std::as_bytes(std::span(record));
  EXPECT_THAT(store.readRecord(correctionMaskType, 1), testing::Optional(ElementsAreArray(bytes)));
}

TEST_F(StoredMasks, AreRefusedWhenDamaged) {
  constexpr std::int32_t low = std::numeric_limits<std::int32_t>::min(),
                         high = std::numeric_limits<std::int32_t>::max();
  // Words 0 to 3 are the picture's area, 4 to 7 the header, 8 to 11 the bounds and 12 to 15 the
  // single rectangle.
  const Words sound{0, 0, 40, 30, 32, 1, 1, 16, 5, 6, 20, 12, 5, 6, 20, 12};
  struct {
    std::size_t place;
    std::int32_t value;
  } const damages[]{{2, 0}, {3, -5}, {2, high}, {0, low}, {4, 40}, {5, 2}, {6, 2}, {6, -1}, {6, high}};
  for (const auto& [place, value] : damages) {
    Words record = sound;
    record[place] = value;
    ASSERT_TRUE(store.writeRecord(correctionMaskType, 1, std::as_bytes(std::span(record)), "mask"));
    EXPECT_EQ(readStoredMask(store, correctionMaskType, "mask"), std::nullopt) << place << ' ' << value;
  }
  // The whole record has 64 bytes. 47 ends just inside the bounds, and 63 cuts the last byte off
  // the rectangle.
  for (const std::size_t size : {0U, 3U, 20U, 47U, 63U}) {
    ASSERT_TRUE(
        store.writeRecord(correctionMaskType, 1, std::as_bytes(std::span(sound)).first(size), "mask"));
    EXPECT_EQ(readStoredMask(store, correctionMaskType, "mask"), std::nullopt) << size;
  }

  // A rectangle over the whole range of int is not refused but clipped on reading. Scaling it by
  // 2000 and 1500 would still overflow an int, so the result is held at the limit; the far corner
  // of the picture must stay covered.
  Words endless = sound;
  std::ranges::copy(Words{low, low, high, high}, endless.begin() + 12);
  ASSERT_TRUE(store.writeRecord(correctionMaskType, 1, std::as_bytes(std::span(endless)), "mask"));
  const auto mask = readStoredMask(store, correctionMaskType, "mask");
  ASSERT_TRUE(mask);
  const MaskRegion everywhere(placeStoredMask(*mask, orientationEntry(1, 0, 1), {0, 0, 60000, 60000}), 5);
  EXPECT_THAT(weightsOfRow(everywhere, 59999, 59998, 2), ElementsAre(255, 255));
}

TEST(MaskShapes, TurnWithThePictureAndBack) {
  // The area is neither square nor at the origin, so a mix-up of width and height or a forgotten
  // offset shows.
  const Rect area{2, 1, 52, 41};
  const Region region = oddRegion();
  for (int flips = 0; flips < 4; ++flips) {
    for (int turns = 0; turns < 4; ++turns) {
      const OrientationEntry steps = orientationEntry(flips & 1, flips & 2, turns);
      const Region oriented = orientRegion(region, area, steps);
      // This pixel is in the last row of the separate strip, so it tells the orientations apart.
      const Point place = orientPoint({34, 39}, area, steps);
      EXPECT_TRUE(covers(oriented, place));
      EXPECT_EQ(unorientRegion(oriented, area, steps), region);
    }
  }
}

TEST(MaskShapes, FitTheAreaWhereThePictureIs) {
  const StoredMask mask{{0, 0, 300, 200}, Rect{30, 20, 60, 200}};
  const OrientationEntry upright, turned = orientationEntry(0, 0, 1);
  EXPECT_EQ(placeStoredMask(mask, upright, {0, 0, 6000, 4000}), Region(Rect{600, 400, 1200, 4000}));
  // The factor is 100 here: 30 * 100 - 90000 = -87000 and 20 * 100 + 50 = 2050.
  EXPECT_EQ(placeStoredMask(mask, upright, {-90000, 50, -60000, 20050}),
            Region(Rect{-87000, 2050, -84000, 20050}));
  // The mask touches the bottom of the picture, which the quarter turn makes the left side, hence
  // 0. The factor is 20.
  EXPECT_EQ(placeStoredMask(mask, turned, {0, 0, 4000, 6000}), Region(Rect{0, 600, 3600, 1200}));
  // Both 30 / 300 and 60 / 300 round to 0, which leaves no width and so an empty region.
  EXPECT_EQ(placeStoredMask(mask, upright, {0, 0, 1, 1}), Region());
}

TEST(MaskShapes, FollowAZoomBeyondSixteenBits) {
  const PreviewGeometry everything{{0, 0, 3000, 2000}, {0, 0, 30, 20}, false, {}};
  // 3000 pixels show a width of 0.3, so a width of 30 takes 300000 pixels, beginning 15 * 10000 to
  // the left of the view.
  const PreviewGeometry zoomed{{0, 0, 3000, 2000}, {15, 10, 0.3, 0.2}, true, {}};
  const Rect area = maskPlacementAsSeen(zoomed, everything.shown).picture;
  EXPECT_EQ(area, (Rect{-150000, -100000, 150000, 100000}));
}

TEST(MaskShapes, MakeOutlinesAndSurroundings) {
  EXPECT_EQ(regionOutline(Rect{2, 3, 8, 9}), Region(Rect{2, 3, 8, 9}) - Region(Rect{3, 4, 7, 8}));

  std::vector<std::uint8_t> pixels{200, 30, 40, 255, 200, 30, 40, 255};
  // The second pixel lies at column 8, just outside. It loses 40 per colour, stopping at 0, while
  // its fourth sample stays.
  darkenOutsideRegion(ImageView(pixels.data(), 1, 2, 4), {7, 3}, Rect{7, 3, 8, 4});
  EXPECT_THAT(pixels, ElementsAre(200, 30, 40, 255, 160, 0, 0, 255));
}

}  // namespace
