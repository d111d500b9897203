/*
 * Checks the orientation arithmetic and the moving of samples against `displayed`, a plain model
 * that turns and mirrors a single point step by step. Most geometry tests run through the 16
 * combinations of flips and turns on a picture of 3 by 2 pixels and compare where its pixels end
 * up. The sample tests then take `orientPoint`, which is itself checked against the model here, as
 * the measure for `orientImageRows`.
 */
#include "imaging/geometry/orientation.h"

#include <gmock/gmock.h>

#include <numeric>

#include "imaging/geometry/test_orientation.h"
#include "imaging/resampling/orient_rows.h"

namespace {

// Unequal sides reveal exchanged extents, and a corner away from zero reveals a forgotten offset.
constexpr Rect bounds{10, 20, 13, 22};  // 3 wide, 2 high

/// Turns and mirrors a point of `bounds` step by step, as an orientation is defined.
Point displayed(Point point, const PreviewOrientation& orientation) {
  // Positions are relative to the top left corner, and `width` and `height` follow the picture as
  // it turns, so the flips below use the displayed extent.
  int x = point.x - bounds.left, y = point.y - bounds.top, width = 3, height = 2;
  for (int turn = 0; turn < orientation.quarterTurns; ++turn) {
    // The pair holds both old values before either variable is assigned. In a height of 2, (0, 0)
    // goes to (1, 0), the top right corner.
    std::tie(x, y) = std::pair(height - 1 - y, x);
    std::swap(width, height);
  }
  if (orientation.flipX) x = width - 1 - x;
  if (orientation.flipY) y = height - 1 - y;
  return {bounds.left + x, bounds.top + y};
}

std::vector<PreviewOrientation> allOrientations() {
  std::vector<PreviewOrientation> all;
  for (std::int16_t index = 0; index < 16; ++index) {
    // Same numbering as the table behind `orientationEntry`: 13 gives both flips and one turn.
    // With both flips included, each view occurs in two spellings.
    all.push_back({1, std::uint8_t(index / 8), std::uint8_t(index / 4 % 2), std::int16_t(index % 4)});
  }
  return all;
}

std::vector<Point> allPoints() {
  std::vector<Point> points;
  for (int y = bounds.top; y < bounds.bottom; ++y) {
    for (int x = bounds.left; x < bounds.right; ++x) points.push_back({x, y});
  }
  return points;
}

TEST(Orientation, AnOwnOneMakesEveryChangeOfAnother) {
  using Change = PreviewOrientation (*)(PreviewOrientation, bool);
  // Each pair joins two of the eight EXIF orientations: 13 takes code 2 as `own` and code 6 as
  // `before`.
  for (int pair = 0; pair < 64; ++pair) {
    const PreviewOrientation own = orientationFromExifCode(1 + pair / 8),
                             before = orientationFromExifCode(1 + pair % 8);
    for (const Change change : {turnDisplayedPicture, mirrorDisplayedPicture}) {
      for (const bool way : {false, true}) {
        // Following a command given to `before` must show the same as giving that command to `own`
        // directly.
        const PreviewOrientation followed = followOrientation(own, before, change(before, way));
        // The two ends of the top row tell the eight possible views apart, so the remaining pixels
        // need no check. The views are compared, not the records, since two records can show the
        // same.
        for (const Point corner : {Point{10, 20}, Point{12, 20}})
          EXPECT_EQ(displayed(corner, followed), displayed(corner, change(own, way))) << pair;
      }
    }
  }
}

}  // namespace

TEST(Orientation, StepsDoWhatTheOrientationSays) {
  for (const PreviewOrientation& orientation : allOrientations()) {
    const OrientationEntry steps = orientationEntry(orientation);
    for (const Point point : allPoints()) {
      EXPECT_EQ(orientPoint(point, bounds, steps), displayed(point, orientation));
      EXPECT_EQ(unorientPoint(displayed(point, orientation), bounds, steps), point);
    }
    // Rows become columns in a turned picture, so the first pixels of the two rows are compared by
    // x there and by y otherwise. One clockwise turn puts them at x = 11 and x = 10: the first row
    // ends up last.
    const bool firstRowEndsUpLast =
        steps.turn ? displayed({10, 20}, orientation).x > displayed({10, 21}, orientation).x
                   : displayed({10, 20}, orientation).y > displayed({10, 21}, orientation).y;
    EXPECT_EQ(steps.reverseBandOrder, firstRowEndsUpLast);
  }
}

TEST(Orientation, RectanglesComeBack) {
  // It touches the right and top edges but not the left and bottom ones, so either mirroring moves
  // it.
  const Rect rect{11, 20, 13, 21};
  for (const PreviewOrientation& orientation : allOrientations()) {
    const OrientationEntry steps = orientationEntry(orientation);
    EXPECT_EQ(unorientRect(orientRect(rect, bounds, steps), bounds, steps), rect);
  }
  // A round trip would also succeed if both directions shared a mistake, so one result is pinned
  // to fixed numbers.
  EXPECT_EQ(orientRect(rect, bounds, orientationEntry(0, 0, 1)), (Rect{11, 21, 12, 23}));
}

TEST(Orientation, CommandsChangeWhatIsSeen) {
  // Applies the command to positions that are already displayed. Both lambdas list the results in
  // the order of `allPoints`, so equal lists mean that each source pixel is seen in the same
  // place.
  const auto seenAfter = [](const PreviewOrientation& before, const PreviewOrientation& command) {
    std::vector<Point> points;
    for (Point point : allPoints()) {
      const bool turned = orientationEntry(before).turn;
      // The command starts from the displayed picture, whose area after a turn is 2 wide and 3
      // high: {10, 20, 12, 23}.
      const Rect area = turned ? swapRectExtent(bounds) : bounds;
      points.push_back(orientPoint(displayed(point, before), area, orientationEntry(command)));
    }
    return points;
  };
  const auto seen = [](const PreviewOrientation& orientation) {
    std::vector<Point> points;
    for (Point point : allPoints()) points.push_back(displayed(point, orientation));
    return points;
  };
  for (const PreviewOrientation& before : allOrientations()) {
    EXPECT_EQ(seen(turnDisplayedPicture(before, true)), seenAfter(before, {1, 0, 0, 1}));
    // Three clockwise turns stand for one turn the other way.
    EXPECT_EQ(seen(turnDisplayedPicture(before, false)), seenAfter(before, {1, 0, 0, 3}));
    EXPECT_EQ(seen(mirrorDisplayedPicture(before, true)), seenAfter(before, {1, 1, 0, 0}));
    EXPECT_EQ(seen(mirrorDisplayedPicture(before, false)), seenAfter(before, {1, 0, 1, 0}));
  }
}

TEST(Orientation, ExifCodesShowThePictureUpright) {
  // Where the first pixel and its right neighbour are seen.
  const std::pair<Point, Point> positions[] = {
      {{10, 20}, {11, 20}}, {{12, 20}, {11, 20}}, {{12, 21}, {11, 21}}, {{10, 21}, {11, 21}},
      {{10, 20}, {10, 21}}, {{11, 20}, {11, 21}}, {{11, 22}, {11, 21}}, {{10, 22}, {10, 21}}};
  for (int code = 1; code <= 8; ++code) {
    const PreviewOrientation orientation = orientationFromExifCode(code);
    EXPECT_TRUE(isValidOrientation(orientation));
    // The first pixel gives the corner and its neighbour the direction of the row, which together
    // settle the view.
    EXPECT_EQ(displayed({10, 20}, orientation), positions[code - 1].first) << code;
    EXPECT_EQ(displayed({11, 20}, orientation), positions[code - 1].second) << code;
  }
  EXPECT_EQ(orientationFromExifCode(77), PreviewOrientation());
}

TEST(Orientation, RefusesForeignRecords) {
  // Each of these records breaks one rule: the marker, the range of a flip, and the lower and
  // upper limit of the turns.
  EXPECT_FALSE(isValidOrientation({0, 0, 0, 0}));
  EXPECT_FALSE(isValidOrientation({1, 2, 0, 0}));
  EXPECT_FALSE(isValidOrientation({1, 0, 0, -1}));
  EXPECT_FALSE(isValidOrientation({1, 0, 0, 4}));
}

/// Every sample must land where `orientPoint` says; the picture is larger than the squares that are turned at
/// a time.
template <class Sample>
void expectSamplesInPlace(int channels, SampleLayout layout) {
  const int width = 131, height = 70;
  std::vector<Sample> samples(std::size_t(width * height * channels)), output(samples.size());
  // The count wraps around in 8-bit samples. In 16 bits the largest case, 131 * 70 * 4 = 36680
  // samples, still has distinct values.
  std::iota(samples.begin(), samples.end(), Sample(0));
  const ImageView<Sample> source(samples.data(), height, width, channels);
  const auto sampleAt = [&](ImageView<Sample> view, Point point, int channel) {
    return layout == SampleLayout::linePlanar ? view.plane(point.y, channel)[std::size_t(point.x)]
                                              : view.pixel(point.x, point.y)[std::size_t(channel)];
  };
  for (const PreviewOrientation& orientation : allOrientations()) {
    const OrientationEntry steps = orientationEntry(orientation);
    // A turned result has as many rows as the source has columns; the number of samples stays the
    // same, so one buffer serves both shapes.
    const ImageView<Sample> result(output.data(), steps.turn ? width : height, steps.turn ? height : width,
                                   channels);
    orientImageRows(source, result, steps, layout);
    // Mismatches are counted so that an orientation reports one failure instead of one for each
    // sample.
    int wrong = 0;
    for (int i = 0; i < width * height; ++i) {
      const Point from{i % width, i / width}, to = orientPoint(from, {0, 0, width, height}, steps);
      for (int channel = 0; channel < channels; ++channel) {
        wrong += sampleAt(source, from, channel) != sampleAt(result, to, channel);
      }
    }
    EXPECT_EQ(wrong, 0);
  }
}

TEST(OrientRows, MovesWholePixels) {
  for (const int channels : {1, 3, 4}) {
    expectSamplesInPlace<std::uint8_t>(channels, SampleLayout::interleaved);
    expectSamplesInPlace<std::uint16_t>(channels, SampleLayout::interleaved);
  }
  expectSamplesInPlace<std::uint8_t>(3, SampleLayout::linePlanar);
  expectSamplesInPlace<std::uint16_t>(4, SampleLayout::linePlanar);
}

TEST(OrientRows, TurnsBitmapsWithPaddedRows) {
  Bitmap bitmap(2, 1, 24);
  fillBitmapRect(bitmap, {1, 0, 2, 1}, {1, 2, 3});
  // The right pixel of the single row must become the lower one of a single column: (1, 0) goes to
  // (0, 1).
  const Bitmap turned = orientBitmap(bitmap, orientationEntry(0, 0, 1));
  EXPECT_EQ(turned.bounds(), (Rect{0, 0, 1, 2}));
  EXPECT_EQ(turned.color(0, 1), (RgbColor{1, 2, 3}));
}
