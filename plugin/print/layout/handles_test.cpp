#include "print/layout/handles.h"

#include "print/layout/guides.h"
#include "print/layout/test_layout.h"

namespace {

constexpr double halfMillimeter = 0.5;
constexpr DoubleRect handledFrame{50, 100, 100, 50};

TEST(Handles, AreFoundAtEveryAngle) {
  using enum FrameHandle;
  const std::pair<DoublePoint, FrameHandle> cases[] = {
      {{46, 96}, topLeft}, {{154, 104}, topRight}, {{50, 150}, bottomLeft}, {{150, 150}, bottomRight},
      {{100, 98}, top},    {{100, 152}, bottom},   {{48, 125}, left},       {{152, 125}, right},
      {{100, 103}, body},  {{160, 127}, rotation}, {{100, 97}, none},       {{166, 125}, none}};
  for (double angle : {0, 30, 90, 215}) {
    LayoutElement element = pictureAt(handledFrame, angle);
    element.isSelected = true;
    for (const auto& [place, handle] : cases) {
      EXPECT_EQ(hitTestHandles(element, turnPoint(place, angle, {100, 125}), halfMillimeter), handle)
          << angle;
    }
  }
}

TEST(Handles, TheRotationHandleWinsUnderAnotherElement) {
  Layout layout = layoutWith({pictureAt(handledFrame), pictureAt({140, 100, 60, 60})});
  EXPECT_EQ(hitTestElement(layout, {160, 125}, halfMillimeter), (ElementHit{2, FrameHandle::body}));
  selectOnly(layout.page(), 1);
  EXPECT_EQ(hitTestElement(layout, {160, 125}, halfMillimeter), (ElementHit{1, FrameHandle::rotation}));
}

TEST(Handles, SizeOrCropAtEveryAngle) {
  using enum FrameHandle;
  const struct {
    FrameHandle handle;
    DoublePoint place;
    HandleKeys keys;
    DoubleRect frame, picture;  ///< as they would be without the angle
  } cases[] = {{bottomRight, {100, 145}, {}, {50, 100, 50, 25}, {50, 100, 50, 25}},
               {left, {0, 0}, {}, {0, 87.5, 150, 75}, {0, 87.5, 150, 75}},
               {right, {125, 0}, {.shift = true}, {75, 112.5, 50, 25}, {75, 112.5, 50, 25}},
               {topLeft, {70, 110}, {.alt = true}, {70, 110, 80, 40}, handledFrame},
               {topLeft, {70, 10}, {.alt = true}, {70, 100, 80, 50}, handledFrame},
               {right, {52, 0}, {}, handledFrame, handledFrame}};
  for (double angle : {0, 30, 270}) {
    for (const auto& test : cases) {
      const auto turned = [&](DoublePoint place) { return turnPoint(place, angle, {100, 125}); };
      LayoutElement element = dragHandle(pictureAt(handledFrame, angle), test.handle, turned(test.place),
                                         test.keys, {}, halfMillimeter);
      offsetBy(element, centerOf(test.frame) - turned(centerOf(test.frame)));
      EXPECT_THAT(element.frame, isRect(test.frame.x, test.frame.y, test.frame.width, test.frame.height))
          << angle;
      EXPECT_THAT(element.pictureRect,
                  isRect(test.picture.x, test.picture.y, test.picture.width, test.picture.height));
    }
  }
}

TEST(Handles, ShiftStaysOnTheSheetAndTurnsInSteps) {
  const auto dragged = [](FrameHandle handle, DoublePoint place, bool shift) {
    return dragHandle(pictureAt(handledFrame), handle, place, {.shift = shift}, {}, halfMillimeter);
  };
  EXPECT_THAT(dragged(FrameHandle::right, {400, 0}, true).frame, isRect(0, 75, 200, 100));
  const auto angle = [&](double direction, bool shift) {
    return dragged(FrameHandle::rotation, turnPoint({200, 125}, direction, {100, 125}), shift).angle;
  };
  EXPECT_NEAR(angle(300, false), 300, 1e-9);
  EXPECT_EQ(angle(22.4, true), 0);
  EXPECT_EQ(angle(22.6, true), 45);
  EXPECT_EQ(angle(350, true), 0);
}

TEST(Handles, APictureMovesBehindItsFrameAsFarAsItCoversIt) {
  LayoutElement element = pictureAt(handledFrame, 90);
  element.pictureRect = {30, 100, 140, 50};
  EXPECT_THAT(dragImageInFrame(element, {7, 5}).pictureRect, isRect(35, 100, 140, 50));
  EXPECT_THAT(dragImageInFrame(element, {0, -99}).pictureRect, isRect(10, 100, 140, 50));
}

TEST(Snapping, PrefersGuidesToTheGridAndThatToTheEdges) {
  Layout layout;
  const auto snapped = [&](double x) {
    return x + snapOffset(layout, {}, {x, 100, 30, 30}, halfMillimeter).x;
  };
  EXPECT_EQ(snapped(7), 5);
  EXPECT_EQ(snapped(7.5), 7.5);
  EXPECT_EQ(snapped(174), 175);
  layout.grid = {.isShown = true, .mode = GridSettings::Mode::linesPerUnit, .horizontal = 0.5};
  EXPECT_EQ(snapped(46), 45);
  EXPECT_EQ(snapped(56), 56);
  layout.page().guides = {{false, 47}, {true, 56}, {false, 120}};
  EXPECT_EQ(snapped(46), 47);
  EXPECT_EQ(snapped(56), 56);
  EXPECT_EQ(snapped(91), 90);
  EXPECT_EQ(snapped(106.5), 105);
  layout.showsGuides = false;
  EXPECT_EQ(snapped(46), 45);
  EXPECT_EQ(hitTestGuide(layout, {47, 0}, halfMillimeter), std::nullopt);
}

TEST(Jumps, StopAtGuidesGridLinesAndEdges) {
  Layout layout = layoutWith({pictureAt(handledFrame)});
  selectAllOnPage(layout);
  layout.page().guides = {{false, 170}, {true, 160}};
  layout.grid = {.isShown = true, .horizontal = 6};
  for (double x : {70, 85, 105, 105}) {
    jumpToNextLine(layout, {}, ArrowKey::right);
    EXPECT_EQ(layout.page().elements[0].frame.x, x);
  }
  jumpToNextLine(layout, {}, ArrowKey::up);
  EXPECT_THAT(layout.page().elements[0].frame, isRect(105, 95, 100, 50));
}

}  // namespace
