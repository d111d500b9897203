/*
 * Checks that a clone stroke lands on the same spot of the picture whatever the size, turn, sample
 * depth or cut of the frame. The tests share one order, whose stroke copies a white square onto
 * black, and look at single samples on both sides of the copy's edge. Strokes count from the
 * corner of their own frame, 12 units to a pixel of the file.
 */
#include "pipeline/steps/clone_step.h"
#include "pipeline/source/read_area.h"
#include "pipeline/test_orders.h"

namespace {

/// A white square from 20, 30 to 40, 50 is copied to 120, 60 of a black picture.
class CloneStep : public RoadTest {
 protected:
  RunOrder clonedOrder() {
    RunOrder order = orderFor(paint<std::uint8_t>(200, 100, 3, [](int x, int y, int) {
      return pointInRect({20, 30, 40, 50}, {x, y}) ? 255 : 0;
    }));
    order.frame.filterMode = EblFilterMode::none;
    order.frame.setUprightRect({0.1, 0.1, 1.8, 0.8});
    order.frame.cloneStrokesActive = 1;
    order.frame.cloneRecordId = 130;
    // The frame begins 10 pixels into the file. The source 120, 240 is therefore pixel 10, 20 of
    // the frame and 20, 30 of the file; the target 1320, 600 is 110, 50 and 120, 60.
    order.records.cloneStrokes[130] = {
        .frame = order.frame.scanRect(),
        .strokes = {{240, 240, {.shape = 9}, false, {{{1320, 600}, {120, 240}}}}}};
    return order;
  }
};

TEST_F(CloneStep, StrokesStayInPlaceAtAnySizeAndOrientation) {
  RunOrder order = clonedOrder();
  const auto plain = run<std::uint8_t>(order);
  EXPECT_GT(sampleAt(plain, 110, 50), 250);
  EXPECT_LT(sampleAt(plain, 109, 50), 5);

  order.frame.resolution = 2 * resolution;
  order.frame.quarterTurns = 1;
  order.frame.bitDepth = 16;
  const auto turned = run<std::uint16_t>(order);
  // At double size the copy covers 220 to 260 across and 100 to 140 down. The quarter turn brings
  // x, y to 160 - y, x, so row 240 is inside and row 215 just before it.
  EXPECT_GT(sampleAt(turned, 160 - 120, 240), 64000);
  EXPECT_LT(sampleAt(turned, 160 - 120, 215), 1000);
}

TEST_F(CloneStep, ASmallPictureIsMadeOfTheRetouchedOne) {
  RunOrder order = clonedOrder();
  order.records.cloneStrokes[130].strokes[0].tip = {};
  const PixelSize size{45, 20};
  const auto scaled =
      readAllRows<std::uint8_t>(*resampleRows(prepareImageRun(order, progress_), size, true, true));
  order.frame.scaleX = order.frame.scaleY = 25;
  EXPECT_TRUE(run<std::uint8_t>(order) == scaled);
}

TEST_F(CloneStep, ADetailCopiesFromBeyondItsEdge) {
  RunOrder order = clonedOrder();
  // The detail starts at 110, 50 of the file, so the copy covers 10 to 30 in it both ways, while
  // its source lies outside.
  order.frame.setUprightRect({1.1, 0.5, 0.5, 0.4});
  const auto detail = run<std::uint8_t>(order);
  EXPECT_GT(sampleAt(detail, 10, 10), 250);
  EXPECT_GT(sampleAt(detail, 29, 29), 250);
  EXPECT_LT(sampleAt(detail, 30, 29), 5);
}

TEST_F(CloneStep, AZoomCopiesAllPixelsThoughTheDeliveredPictureIsSmall) {
  RunOrder order = clonedOrder();
  order.records.cloneStrokes[130].strokes[0].points[0].source.x += 60;  // 5 pixels
  order.frame.setUprightRect({1.1, 0.5, 0.5, 0.4});
  const FrameGeometry zoomed = frameGeometry(order.frame, order.image.device);
  // Set after `zoomed` was taken: the rows keep 50 by 40 pixels although the frame now asks for a
  // tenth. With the source moved by 5, white ends at 25 instead of 30.
  order.frame.scaleX = order.frame.scaleY = 10;
  const Image<std::uint8_t> black(40, 50, 3);
  const auto shown = readAllRows<std::uint8_t>(
      *replayCloneStrokes(rowsOfImage(black.view(), PixelColor::rgb), order, zoomed, progress_));
  EXPECT_GT(sampleAt(shown, 24, 10), 250);
  EXPECT_LT(sampleAt(shown, 25, 10), 5);
}

}  // namespace
