#include <gtest/gtest.h>

#include <numbers>

#include "document/new_frames.h"
#include "film/negative_conversion.h"
#include "mainwindow/frames/copy_settings.h"
#include "mainwindow/frames/frame_edits.h"
#include "mainwindow/preview/zoom_steps.h"
#include "settings/frames/frame_check.h"
#include "settings/frames/frame_list.h"
#include "settings/frames/frame_order.h"
#include "settings/stores/presets.h"
#include "workbench/preview_transform.h"

namespace {

constexpr DoubleRect picture{0, 0, 12, 8};

FrameSettings frameAt(DoubleRect rect, double angle = 0) {
  FrameSettings frame;
  frame.scaleX = frame.scaleY = 100;
  return withShape(frame, {rect, angle});
}

void expectNear(const DoubleRect& found, const DoubleRect& expected) {
  EXPECT_NEAR(found.x, expected.x, 1e-6);
  EXPECT_NEAR(found.y, expected.y, 1e-6);
  EXPECT_NEAR(found.width, expected.width, 1e-6);
  EXPECT_NEAR(found.height, expected.height, 1e-6);
}

TEST(FrameShape, EdgesAreHitInTheFramesOwnAxes) {
  using enum DragHandle;
  const FrameShape upright{{100, 100, 100, 80}};
  EXPECT_EQ(hitTestRotatedFrameEdges(upright, {100, 100}, 4), topLeft);
  EXPECT_EQ(hitTestRotatedFrameEdges(upright, {150, 101}, 4), top);
  EXPECT_EQ(hitTestRotatedFrameEdges(upright, {203, 140}, 4), right);
  EXPECT_EQ(hitTestRotatedFrameEdges(upright, {150, 150}, 4), std::nullopt);
  EXPECT_EQ(hitTestRotatedFrameEdges(upright, {120, 100}, 4, true), topLeft);

  const FrameShape turned{upright.rect, 0.5};
  EXPECT_LT(turned.corners()[1].y, 100) << "counter-clockwise lifts the right end";
  EXPECT_EQ(hitTestRotatedFrameEdges(turned, turned.corners()[1], 4), topRight);
  EXPECT_FALSE(pointInRotatedFrame(turned, {101, 101}));
}

TEST(FrameShape, LargeAnglesExchangeTheSides) {
  for (const double sign : {1, -1}) {
    const FrameShape shape = normalizeFrameAngle({{0, 0, 4, 2}, degreesToRadians(sign * 100)});
    EXPECT_NEAR(shape.angle, degreesToRadians(sign * 10), 1e-9);
    expectNear(shape.rect, {1, -1, 2, 4});
  }
}

TEST(FrameShape, OneThatStandsOutIsCutFromItsBestCorner) {
  expectNear(constrainRotatedFrame({{10, 5, 4, 4}}, picture).rect, {10, 5, 2, 3});
  const FrameShape fitted = constrainRotatedFrame({{8, 4, 5, 3}, 0.3}, picture);
  EXPECT_TRUE(isShapeInside(fitted, picture));
  EXPECT_GT(fitted.rect.width * fitted.rect.height, 8);
}

TEST(FrameEdits, MovingAndResizingStopAtThePicturesEdge) {
  const FrameSettings frame = frameAt({2, 2, 4, 3});
  expectNear(movedFrame(frame, {20, -1}, picture).scanRect(), {8, 1, 4, 3});
  expectNear(resizedFrame(frame, DragHandle::bottomRight, {20, 1}, {picture}).scanRect(), {2, 2, 10, 4});
  expectNear(resizedFrame(frame, DragHandle::left, {9, 1}, {picture, {0.5, 0.5}}).scanRect(),
             {5.5, 2, 0.5, 3});
}

TEST(FrameEdits, WhatWasMeasuredInAFrameAtTheEdgeCountsWhenItIsLoaded) {
  for (int pixels = 1000; pixels < 1050; ++pixels) {
    const DoubleRect scan{0, 0, pixels / 300.0, pixels / 240.0};
    FrameList frames{frameAt({0.7, 0.6, 1.1, 1.3})};
    const auto load = [&] { validateFrames(frames, {scan.width, scan.height}); };
    load();
    for (const DragHandle corner : {DragHandle::topLeft, DragHandle::bottomRight}) {
      const double step = corner == DragHandle::topLeft ? -9 : 9;
      frames.front() = resizedFrame(frames.front(), corner, {step, step}, {scan});
      markFilmMeasured(frames.front());
      load();
      ASSERT_TRUE(isFilmMeasured(frames.front())) << pixels << int(corner);
    }
  }
}

TEST(FrameEdits, TheOppositeCornerOfATurnedFrameStays) {
  const FrameSettings frame = frameAt({3, 3, 4, 2}, 0.3);
  const FrameShape resized = shapeOf(resizedFrame(frame, DragHandle::bottomRight, {1, 0.5}, {picture}));
  const Quad before = shapeOf(frame).corners();
  EXPECT_LT(vectorLength2(resized.corners()[0] - before[0]), 1e-6);
  EXPECT_LT(vectorLength2(resized.corners()[2] - before[2] - DoublePoint{1, 0.5}), 1e-6);
}

TEST(FrameEdits, ALockedOutputKeepsItsSize) {
  ResizeLimits limits{picture, {0.1, 0.1}, {.width = true, .equalScales = true}};
  const FrameSettings larger = resizedFrame(frameAt({0, 0, 4, 2}), DragHandle::bottomRight, {4, 0}, limits);
  expectNear(larger.scanRect(), {0, 0, 8, 4});
  EXPECT_FLOAT_EQ(larger.scaleX, 50);
  EXPECT_FLOAT_EQ(larger.scaleY, 50);

  limits.locks.largestScale = 200;
  expectNear(resizedFrame(frameAt({0, 0, 4, 2}), DragHandle::bottomRight, {-3, -1.9}, limits).scanRect(),
             {0, 0, 2, 1});
}

TEST(FrameEdits, TurningSnapsAndStaysInThePicture) {
  const FrameSettings frame = frameAt({4, 3, 4, 2});
  EXPECT_NEAR(turnedFrame(frame, {8, 4}, {8, 3.5}, false, picture)->rotationAngle, std::atan(0.25), 1e-6);
  EXPECT_NEAR(turnedFrame(frame, {8, 4}, {8, 2.5}, true, picture)->rotationAngle, std::numbers::pi / 4, 1e-6);
  EXPECT_FALSE(turnedFrame(frameAt(picture), {12, 4}, {12, 3}, false, picture));
}

TEST(FrameEdits, ATurnedFrameThatBecomesLineArtStandsUpright) {
  const FrameSettings turned = frameAt({4, 3, 3, 2}, 0.3);
  FrameSettings lineArt = frameAt(picture);
  lineArt.bitDepth = 1;
  FrameSettings copied = turned, set = turned, edited = turned;
  copyFrameSettings(lineArt, copied);
  EXPECT_TRUE(applySettingsRecord(bytesOfRecord(lineArt), set, true));
  edited.bitDepth = 1;
  repairFrame(edited);
  for (const FrameSettings& frame : {copied, set, edited}) {
    EXPECT_EQ(frame.rotationAngle, 0);
    EXPECT_EQ(frame.frameRect, turned.scanRect());
  }
}

TEST(FrameEdits, AnotherFrameGetsTheSameCorrectionsAsFromASet) {
  FrameSettings source = frameAt(picture);
  source.imageExposure = source.imageSaturation = 20;
  source.imageWhiteBalance = -10;
  source.quarterTurns = 1;
  source.adaptiveContrastOn = 1;
  source.adaptiveContrastAmount = 70;
  source.defectRemovalMode = DefectRemovalMode::layers;
  source.defectSettings = {.layerCount = 2, .currentLayer = 1};
  FrameSettings copied = frameAt({4, 3, 3, 2}), set = copied;
  copyFrameSettings(source, copied);
  repairFrame(copied);
  EXPECT_TRUE(applySettingsRecord(bytesOfRecord(source), set, true));
  EXPECT_TRUE(copied == set);
}

TEST(FrameOrder, FollowsWhatTheUserSees) {
  FrameList frames;
  // Named by their `resolution`; the rows are not quite straight.
  for (const DoubleRect rect : {DoubleRect{6, 4.2, 3, 3}, {1, 0.3, 3, 3}, {1, 3.9, 4, 3}, {6, 0.1, 2, 3}}) {
    frames.push_back(frameAt(rect));
    frames.back().resolution = std::int16_t(frames.size());
  }
  const auto sorted = [&](FrameOrder order, PreviewOrientation orientation = {}) {
    std::string names;
    for (const FrameSettings& frame : sortFrames(frames, order, orientation))
      names += std::to_string(frame.resolution);
    return names;
  };
  EXPECT_EQ(sorted(FrameOrder::rowsFromLeft), "2431");
  EXPECT_EQ(sorted(FrameOrder::columnsFromTop), "2341");
  EXPECT_EQ(sorted(FrameOrder::rowsFromRight), "4213");
  EXPECT_EQ(sorted(FrameOrder::columnsFromBottom), "3214");
  EXPECT_EQ(sorted(FrameOrder::bySize), "3214");
  EXPECT_EQ(sorted(FrameOrder::reversed), "1342");
  EXPECT_EQ(sorted(FrameOrder::rowsFromLeft, {.flipX = 1}), "4213");

  for (FrameSettings& frame : frames) frame.scanWidth = frame.scanHeight = 0;
  EXPECT_EQ(sorted(FrameOrder::rowsFromLeft), "4231") << "frames without extent share no row";
}

TEST(PreviewTransform, AgreesWithThePixelsInEveryOrientation) {
  for (int code = 1; code <= 8; ++code) {
    const PreviewGeometry preview{
        {0, 0, 600, 400}, {3, 2, 6, 4}, true, orientationEntry(orientationFromExifCode(code))};
    const Rect expected = imageRectToPreviewRect({4, 2.5, 2, 1}, preview, Oriented::yes);
    EXPECT_EQ(imageToPreview(preview).mapRect(QRectF(4, 2.5, 2, 1)).toRect(),
              QRect(expected.left, expected.top, rectWidth(expected), rectHeight(expected)));
  }
}

TEST(Reset, KeepsWhatWasMeasuredForTheSameFilmInTheSamePlace) {
  const FrameSettings fresh = frameAt(picture);
  FrameSettings former = fresh;
  former.usmStrength = 222;
  former.filmParameters.front() = {0.25f, 0.5f};
  markFilmMeasured(former);
  FrameSettings expected = former;
  expected.usmStrength = fresh.usmStrength;
  EXPECT_TRUE(withNameAndCaption(fresh, former) == expected);

  former.filmExposure = 0.75f;
  markFilmMeasured(former);
  EXPECT_TRUE(withNameAndCaption(fresh, former) == fresh);
}

TEST(ZoomSteps, LieBetweenTheWholePictureAndTheLargestZoom) {
  const ZoomRange range{.base = 37, .largest = 400};
  EXPECT_EQ(nextLargerZoom(37, range), 50);
  EXPECT_EQ(nextLargerZoom(400, range), std::nullopt);
  EXPECT_EQ(nextSmallerZoom(66, range), 50);
  EXPECT_EQ(nextSmallerZoom(50, range), std::nullopt);
  EXPECT_EQ(zoomChoices(150, range), (std::vector{50, 66, 100, 150, 200, 400}));
}

}  // namespace
