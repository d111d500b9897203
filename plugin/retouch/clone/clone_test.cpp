/*
 * Tests cloning from single brush weights up to whole replays. The replay tests paint a small
 * record on a picture whose colours encode each pixel's own place, so a painted pixel tells where
 * it was copied from. The other tests cover damaged records, the spacing of dabs and the texture
 * search.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "retouch/clone/clone_dab.h"
#include "retouch/clone/clone_painting.h"
#include "retouch/clone/clone_replay.h"

namespace {

using testing::ElementsAre;

constexpr int flatShape = 9;

int weightAt(const BrushTip& tip, int x, int y) {
  // With 41 pixels the centre is exactly pixel 20, and both halves are 20.
  return buildBrushMask(41, 41, tip).view().row(y)[x];
}

/// One unit is a pixel at 100 ppi. The second stroke copies what the first has painted.
CloneRecord twoStrokes() {
  // The second dab of the first stroke sticks out at the top left, and that of the second stroke
  // lies outside the picture and must paint nothing.
  return {.frame = {0, 0, 2, 1},
          .picture = {0, 0, 2, 1},
          .unitsPerInch = 100,
          .strokes = {{20, 10, {flatShape}, false, {{{100, 40}, {170, 80}}, {{-5, -5}, {50, 50}}}},
                      {10, 10, {flatShape}, true, {{{20, 20}, {105, 40}}, {{900, 20}, {0, 0}}}}}};
}

template <class Sample>
Rows ramp(const Rect& pixels) {
  return makeRows({rectWidth(pixels), rectHeight(pixels), PixelColor::rgb, 8 * sizeof(Sample)},
                  [=](auto band, int firstRow) {
                    for (int y = 0; y < band.rows; ++y) {
                      for (int i = 0; i < 3 * band.width; ++i) {
                        // The first channel holds the column in the whole picture, the other two
                        // the row. `pixels` is added so that a part shows the same colours as the
                        // whole.
                        const int level = i < band.width ? pixels.left + i : pixels.top + firstRow + y;
                        band.row(y)[i] =
                            std::remove_reference_t<decltype(*band.data)>(level << (8 * sizeof(Sample) - 8));
                      }
                    }
                  });
}

template <class Sample>
Image<Sample> replayed(const Rect& pixels) {
  Progress progress;
  return readAllRows<Sample>(*replayPixelCloningOnImage(
      ramp<Sample>(pixels), twoStrokes(), {{100, 100}, {0, 0, 200, 100}, pixels, ramp<Sample>}, progress));
}

TEST(Cloning, BrushesWeighTheirPixels) {
  EXPECT_THAT((std::array{cloneWeight(0), cloneWeight(128), cloneWeight(255)}), ElementsAre(0, 8224, 16384));
  EXPECT_EQ(weightAt({1, 24, 40}, 20, 20), 255);
  // 19 columns from the centre: 255 - 101 * 19 / 20 = 159.05.
  EXPECT_EQ(weightAt({1, 24, 40}, 1, 20), 159);
  EXPECT_EQ(weightAt({flatShape, 24, 100}, 0, 0), 254);
  EXPECT_EQ(weightAt({flatShape, 24, 40}, 0, 0), 101);
  EXPECT_GT(weightAt({12}, 20, 40), 240);
  EXPECT_EQ(weightAt({12}, 20, 0), 0);
  EXPECT_TRUE(buildBrushMask(9, 9, {16}).isEmpty());
  for (int shape = 1; shape <= brushShapeCount; ++shape) {
    // Sides of 2 and 3 make the capsules' quarters 0, and a spread of 0 would be a zero divisor if
    // it weren't raised to 1.
    EXPECT_FALSE(buildBrushMask(2, 3, {shape, 0}).isEmpty());
    // Domes are highest at their side and about half as high here: shape 12 gives 127.
    EXPECT_GT(weightAt({shape}, 20, 20), shape < 12 ? 250 : 110) << shape;
  }
  const OrientationEntry turned{.turn = true};
  EXPECT_EQ(unorientBrushShape(12, turned), 14) << "a quarter turn brings the right side to the bottom";
  EXPECT_EQ(unorientBrushShape(7, turned), 8);
}

/// The preview shows with a small brush what the file gets from a large one.
TEST(Cloning, ABrushCoversTheSameShareAtAnySize) {
  const auto shareOf = [](int side) {
    const BrushMask mask = buildBrushMask(side, side, {});
    double sum = 0;
    for (int y = 0; y < side; ++y)
      for (const std::uint8_t weight : mask.view().row(y)) sum += weight;
    return sum / (255 * side * side);
  };
  // The default bell has a deviation of a seventh of the side, which covers 2π / 49, about 0.13.
  // Cut fractions and the rounded half of odd sides take a little away.
  for (const int side : {5, 6, 7, 8, 19, 20, 30}) EXPECT_NEAR(shareOf(side), 0.11, 0.03) << side;
}

TEST(Cloning, RecordsSurviveAndDamageTakesOnlyWhatFollows) {
  const CloneRecord record = twoStrokes();
  std::vector<std::byte> bytes = serializeCloneStrokes(record);
  EXPECT_EQ(bytes.size(), 90U + 2 * (26 + 2 * 24));
  EXPECT_EQ(parseCloneStrokes(bytes), record);
  EXPECT_FALSE(parseCloneStrokes(std::span(bytes).first(89)));

  // The second stroke begins at 90 + 74, and its count ends at its byte 13. With both counts far
  // too high, reading must stop at the missing data and keep the first stroke.
  bytes[3] = bytes[90 + 74 + 13] = std::byte{0x7F};  // the counts of strokes and of the second one's points
  EXPECT_THAT(parseCloneStrokes(bytes)->strokes, ElementsAre(record.strokes[0]));
  EXPECT_FALSE(parseCloneStrokes(serializeCloneStrokes({.frame = {0, 0, 0, 1}})));
  const CloneRecord nowhere{.frame = {0, 0, 1, 1}, .picture = {std::nan(""), 0, 1, 1}};
  EXPECT_EQ(parseCloneStrokes(serializeCloneStrokes(nowhere)), CloneRecord{.frame = nowhere.frame});
}

TEST(Cloning, StrokesCopyInTheirOrderAndAreCutAtTheEdge) {
  const auto picture = replayed<std::uint16_t>({0, 0, 200, 100});
  const auto sourceOf = [&](int x, int y) {
    // Full opacity weighs 254 of 255, so a copy keeps 1/256 of what was there: 170 over 100
    // becomes 43450 instead of 170 * 256 = 43520. Adding 255 before the shift brings back 170.
    return Point{(picture.view().plane(y, 0)[x] + 255) >> 8, (picture.view().plane(y, 2)[x] + 255) >> 8};
  };
  EXPECT_EQ(sourceOf(100, 40), (Point{170, 80}));
  EXPECT_EQ(sourceOf(99, 40), (Point{99, 40}));
  // The brush begins at -5, -5 and copies from 50, 50, so its first visible pixel comes from 55,
  // 55. It ends before column 15.
  EXPECT_EQ(sourceOf(0, 0), (Point{55, 55}));
  EXPECT_EQ(sourceOf(15, 0), (Point{15, 0}));
  // Copied from 105, 40, which the first stroke had already painted from 175, 80.
  EXPECT_EQ(sourceOf(20, 20), (Point{175, 80}));
}

TEST(Cloning, APartOfTheFrameGetsThePixelsOfTheWhole) {
  // The part cuts through the second stroke's target, while everything that it copies lies outside
  // and must come through `readElsewhere`.
  const auto whole = replayed<std::uint8_t>({0, 0, 200, 100}),
             part = replayed<std::uint8_t>({25, 18, 45, 28});
  for (int y = 0; y < part.rows(); ++y) {
    for (int channel = 0; channel < 3; ++channel)
      EXPECT_TRUE(std::ranges::equal(part.view().plane(y, channel),
                                     whole.view().plane(18 + y, channel).subspan(25, 20)));
  }
}

TEST(Cloning, DragsLeaveDabsAlongTheirLine) {
  // Exactly a fifth of the brush is not yet enough.
  EXPECT_THAT(dabsAlongDrag({0, 0}, {10, 3}, {50, 50}), ElementsAre());
  EXPECT_THAT(dabsAlongDrag({0, 0}, {-25, 5}, {50, 50}),
              ElementsAre(Point{0, 0}, Point{-10, 2}, Point{-20, 4}));
  // Downwards in steps of 2: at 0, 2, 4, 6 and 8.
  EXPECT_EQ(dabsAlongDrag({0, 0}, {1, 9}, {20, 20}).size(), 5U);
}

TEST(Cloning, AutomaticTextureFindsThePatternsPhase) {
  Image<std::uint8_t> stripes(500, 500, 3);
  for (int y = 0; y < 500; ++y) {
    for (int i = 0; i < 1500; ++i) stripes.view().row(y)[i] = std::uint8_t(i % 500 % 7 * 30);
  }
  // The target's column 14 is a multiple of 7. The search begins at 41, 30 in steps of 3, and 56
  // is the first column in phase; all rows are alike, so the first one wins.
  EXPECT_EQ(findBestTexture(stripes.view(), {0, 0, 100, 100}, {14, -3, 34, 17}, {61, 50}), (Point{56, 30}));
  // The wide steps of this brush all miss the phase.
  EXPECT_EQ(findBestTexture(stripes.view(), {0, 0, 500, 500}, {14, 0, 154, 140}, {303, 300}).x % 7, 0);
}

}  // namespace
