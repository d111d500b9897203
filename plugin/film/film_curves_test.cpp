/*
 * Checks the path of a film profile from its record through the tables made of its curves to the
 * editing of points and of the expansion. Most cases start from the standard factory film or a
 * straight line, change one thing and compare both what should move and what should stay. Several
 * go there and back, so that a loss in either direction shows.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "film/curve_editing.h"
#include "film/factory_films.h"
#include "settings/frames/frame_defaults.h"

namespace {

using Table = std::vector<std::uint16_t>;

const FilmCurveSet& standard() {
  return factoryFilms().front().curves;
}

Table tableOf(const FilmCurveSet& set, double exposure, int channel = 2) {
  Table table(1025);
  buildFilmCurve(set, exposure, table, {0, 1024, 0, 65535}, channel, 2.2);
  return table;
}

TEST(FilmRecord, OnlyOneWhoseCountsFitItsSizeIsRead) {
  const RecordBytes good = filmCurveSetRecord(standard());
  // The format takes 4 bytes and the number of curves 2. Each of the 9 curves has a count of 2
  // bytes and 13 points of 12 bytes: three colours with two levels of 2 bytes. That makes 1428.
  EXPECT_EQ(good.size(), 6 + 9 * (2 + 12 * 13));
  EXPECT_EQ(readFilmCurveSet(good), standard());

  // Pairs of offset and new byte. Offset 0 is the format, 4 the number of curves and 6 the points
  // of the first curve. Read with the low byte first, 0x7f at offset 7 makes that count huge and
  // 0xff makes it negative.
  const std::pair<int, int> damages[] = {{0, 1}, {4, 0},  {4, 8},    {4, 10},
                                         {6, 1}, {6, 14}, {7, 0x7f}, {7, 0xff}};
  for (const auto& [offset, value] : damages) {
    RecordBytes damaged = good;
    damaged[offset] = std::byte(value);
    EXPECT_FALSE(readFilmCurveSet(damaged)) << offset << ' ' << value;
  }
  EXPECT_FALSE(readFilmCurveSet(std::span(good).first(good.size() - 1)));
}

TEST(FilmTables, FactoryCurvesRiseAndGetBrighterWithTheExposure) {
  for (int channel = 0; channel <= 3; ++channel) {
    int darker = 0;
    for (int step = 0; step <= 16; ++step) {
      const Table table = tableOf(standard(), step / 16.0, channel);
      EXPECT_TRUE(std::ranges::is_sorted(table)) << channel << ' ' << step;
      EXPECT_EQ(table.front(), 0);
      EXPECT_GE(table.back(), 65534);
      // Slot 700 stands for the whole table: it has to rise with each of the 17 exposures, and
      // begin above 0.
      EXPECT_GT(table[700], darker);
      darker = table[700];
    }
  }
}

TEST(FilmTables, NarrowRangesAndPoorCurvesStayInsideTheirSegment) {
  Table table(20, 7);
  // A segment that ends before it begins writes nothing, so the sevens stay.
  evaluateFilmCurve(standard()[4], table, {12, 10, 0, 100}, 1, 0);
  EXPECT_EQ(table, Table(20, 7));
  // A segment of no width still sets its one slot, to the upper output.
  evaluateFilmCurve(standard()[4], table, {5, 5, 0, 100}, 1, 0);
  EXPECT_EQ(table[5], 100);
  // Only slots 11 to 14 lie inside. Slot 11 is (11 - 10.5) / 4 = 0.125 of the way, and the square
  // root of that times 100 gives 35.
  evaluateFilmCurve(makeLinearFilmCurve(2), table, {10.5, 14.5, 0, 100}, 1, 2);
  EXPECT_EQ(Table(table.begin() + 10, table.begin() + 16), (Table{7, 35, 61, 79, 94, 7}));
}

TEST(FilmCurveEditing, APointStaysBetweenItsNeighboursOrBendsThemAlong) {
  const FilmCurve line = makeLinearFilmCurve(5);
  // The point is dragged to the right end, but its neighbour at 0.75 stops it at 0.74. Channel 1
  // is the colour with index 0, so index 1 must not change.
  const FilmCurve moved = dragCurvePoint(line, 2, 1, {1, 0.5}, false);
  EXPECT_NEAR(normalizedPoint(moved, 2, 0).x, 0.74, 1e-3);
  EXPECT_EQ(moved[2][1], line[2][1]);
  EXPECT_EQ(moved[1], line[1]);

  const FilmCurve bent = dragCurvePoint(line, 2, 0, {0.5, std::sqrt(0.75)}, true);
  EXPECT_NEAR(normalizedPoint(bent, 1, 2).y, 0.4375, 1e-3);
  // Point 1 is pulled past all the others, and the inputs must still be in order.
  const FilmCurve folded = dragCurvePoint(standard()[4], 1, 0, {1, 0.1}, true);
  EXPECT_TRUE(std::ranges::is_sorted(folded, {}, [](const FilmCurvePoint& point) { return point[0].input; }));
}

TEST(FilmCurveEditing, PointsComeAndGoInAllCurvesWithinLimits) {
  FilmCurveSet set = standard();
  ASSERT_TRUE(insertPointInAllCurves(set, 3, {0.5, 0.5}));
  // The new point follows point 3, so deleting point 4 has to restore the set exactly.
  deletePointInAllCurves(set, 4);
  EXPECT_EQ(set, standard());
  while (insertPointInAllCurves(set, 0, {0.5, 0.5})) continue;
  EXPECT_EQ(set.back().size(), 22);
  // Thirty is more than there are points to delete. The limit of 3 is that of
  // deletePointInAllCurves, since removeFilmCurvePoint would go down to 2.
  for (int i = 0; i < 30; ++i) deletePointInAllCurves(set, 0);
  EXPECT_EQ(set.front().size(), 3);
}

TEST(FilmCurveEditing, SmoothingFlattensABumpAndLeavesALine) {
  // Point 3 of 8 already has the input 3 / 7, so the drag raises only its output, from 0.43 to
  // 0.75.
  FilmCurve line = makeLinearFilmCurve(8), bumpy = dragCurvePoint(line, 3, 1, {3 / 7.0, 0.75}, false);
  const int bump = bumpy[3][0].output;
  smoothFilmCurve(line);
  smoothFilmCurve(bumpy);
  EXPECT_EQ(line, makeLinearFilmCurve(8));
  EXPECT_LT(bumpy[3][0].output, bump - 500);
}

TEST(FilmCurveEditing, APullGivesTheReferenceItsColorAndLeavesFarExposuresAlone) {
  const PreviewPictures pictures;
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, true);
  frame.filmExposure = 0.55f;
  for (const bool isHighBit : {false, true}) {
    const Rgb16 sample{30000, 26000, 33000};
    const FilmCurveSet pulled =
        pullCurvesTowardTarget(sample, {0.3, 0.3, 0.3}, frame, {pictures, {}, {&standard()}, isHighBit});
    // The pulled curves are applied to the same sample again, so the test judges the colour they
    // give and not how they were bent.
    for (const double light : referenceOutputValues(sample, frame, {pictures, {}, {&pulled}, isHighBit}))
      EXPECT_NEAR(light, 0.3, 0.005);
    EXPECT_EQ(pulled[3], standard()[3]);
  }
}

TEST(Expansion, MarkersKeepTheirDistanceAndStayOnTheScale) {
  const PreviewPictures pictures;
  const MarkerScale scale({pictures, {}, {.sourceGamma = 1}, true});
  // A move of -400 goes far beyond the scale, and the marker has to stop at position 20.
  const FilmParameters near = moveFilmMarker(wholeFilmRange, 2, &FilmRange::low, -400, scale);
  EXPECT_EQ(scale.positionOf(near[2].low), 20);
  EXPECT_EQ(near[1], wholeFilmRange[1]);

  FilmParameters narrow;
  narrow.fill({0.95f, 0.99f});
  // Moving channel 0 takes the others along, so the last channel is looked at. Its upper end stops
  // at 1.
  EXPECT_EQ(moveFilmMarker(narrow, 0, &FilmRange::high, 3, scale)[3].high, 1);
}

TEST(Expansion, ColorsAndPresetsLeadBackToTheParameters) {
  const FilmParameters parameters{{{0, 1}, {0.2f, 0.8f}, {0.2f, 0.6f}, {0, 0.4f}}};
  const DarkestAndBrightest samples{{15000, 14000, 900}, {50000, 39000, 25000}};
  ExtremeColors colors = filmParametersToWheelColours(parameters, samples).value();
  // It starts from the whole range, so the parameters can come back only by way of the colours.
  const FilmParameters back = wheelColoursToFilmParameters(wholeFilmRange, colors, samples);
  for (const bool isHighBit : {false, true})
    EXPECT_EQ(readExpansionPreset(expansionPresetOf(back, isHighBit), isHighBit), parameters);
  // A preset made for one bit depth isn't accepted for the other.
  EXPECT_FALSE(readExpansionPreset(expansionPresetOf(back, true), false));

  // This colour lies out of reach, so the low end of its channel stops at 0. The dark colour and
  // the channel before it must keep their values all the same.
  colors.light[1] = 0.1;
  const FilmParameters atTheEnd = wheelColoursToFilmParameters(parameters, colors, samples);
  EXPECT_EQ(atTheEnd[2].low, 0);
  EXPECT_NEAR(filmParametersToWheelColours(atTheEnd, samples)->dark[1], colors.dark[1], 1e-6);
  EXPECT_NEAR(atTheEnd[1].low, parameters[1].low, 1e-4);
}

}  // namespace
