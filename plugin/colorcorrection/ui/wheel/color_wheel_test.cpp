/*
 * Checks how the view of a wheel follows hue, zoom and colour, and what mouse clicks do to the
 * widget's colour.
 */
#include "colorcorrection/ui/wheel/color_wheel.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>

namespace {

TEST(WheelColor, TheViewWrapsAroundTheHuesAndFollowsTheColour) {
  WheelColor wheel;
  wheel.centreViewOnColor(hslToRgb({0.9, 1, 0.5}));
  // Half a field to the right of hue 0.9 is 1.4, which wraps to 0.4.
  EXPECT_NEAR(wheel.fieldXToHue(1), 0.4, 1e-9);
  EXPECT_NEAR(wheel.hueToFieldX(0.05), 0.65, 1e-9);
  for (int i = 0; i < 6; ++i) wheel.zoomIn();
  EXPECT_NEAR(wheel.getZoomScale(), 4, 1e-9);
  wheel.setColor(hslToRgb({0.5, 1, 0.95}));
  EXPECT_NEAR(wheel.fieldXToHue(0.5), 0.5, 1e-9);
  // At scale 4 the bar shows a quarter of all lightnesses, so its centre stops at 0.875 instead of
  // 0.95.
  EXPECT_NEAR(wheel.barToLightness(0.5), 0.875, 1e-9);
}

TEST(ColorWheel, ClicksChooseHueSaturationAndLightness) {
  CblColorWheel wheel;
  wheel.resize(230, 210);
  wheel.change().setColor({0.5, 0.5, 0.5});
  QSignalSpy edits(&wheel, &CblColorWheel::edited);
  QTest::mouseClick(&wheel, Qt::LeftButton, {}, (wheel.fieldRect().center() + QPointF(50, 0)).toPoint());
  QTest::mouseClick(&wheel, Qt::LeftButton, {}, (wheel.barRect().center() - QPointF(0, 50)).toPoint());
  EXPECT_NEAR(wheel.value().hsl().hue, 0.25, 1e-6);
  EXPECT_NEAR(wheel.value().hsl().saturation, 0.5, 1e-6);
  EXPECT_NEAR(wheel.value().hsl().lightness, 0.75, 1e-6);
  EXPECT_EQ(edits.size(), 2);
}

}  // namespace
