/*
 * Checks the automatic correction, the frame histograms and the hue measurement against painted
 * previews whose levels are known. `draw` replaces the preview, `run` gives a copy of `plain` a
 * type and corrects it, and the tests read the tone blocks or the curves built from them. Whatever
 * a test changes in `plain`, `options` or `conditions` stays in force for its later lines, so
 * their order counts.
 */
#include "autodetect/image_automatic.h"

#include <gtest/gtest.h>

#include <cmath>

#include "autodetect/six_sectors.h"
#include "settings/frames/frame_defaults.h"
#include "settings/frames/frame_reset.h"
#include "settings/frames/six_color_shift.h"
#include "settings/preferences.h"
#include "tonal/frame_histogram.h"
#include "tonal/tone_tables.h"

namespace {

using Painting = std::function<RgbColor(int x, int y)>;

RgbColor grey(double level) {
  const auto value = std::uint8_t(level);
  return {value, value, value};
}

/// It runs from 40 to 200; a `gamma` above 1 makes it dark.
Painting ramp(double gamma = 1) {
  return [gamma](int x, int) { return grey(40.5 + 160 * std::pow(x / 199.0, gamma)); };
}

// Spreads red and squeezes blue without clipping either: the first column is 43, 24, 5 and the
// last 249, 203, 158. At 0 or 255 a channel would lose its straight line.
RgbColor rampWithCast(int x, int) {
  const double level = 24 + x * 0.9;
  return {std::uint8_t(level * 1.15 + 15.5), std::uint8_t(level + 0.5), std::uint8_t(level * 0.85 - 14.5)};
}

ToneConditions withoutGamma() {
  ToneConditions conditions;
  conditions.gamma = ToneGamma(1, false);
  return conditions;
}

class Automatic : public testing::Test {
 protected:
  // The picture is 2 by 1 and the preview 200 by 100, so one unit of a frame rectangle is 100
  // preview pixels.
  Automatic() {
    setDefaultFrameSettings(plain, {.imageWidth = 2, .imageHeight = 1}, true);
    options.marginPercent = 0;
    pictures.geometry.area = {0, 0, 200, 100};
    pictures.geometry.shown = {0, 0, 2, 1};
  }

  void draw(const Painting& painting) {
    const auto bitmap = std::make_shared<Bitmap>(200, 100, 32);
    for (int y = 0; y < 100; ++y) {
      for (int x = 0; x < 200; ++x) fillBitmapRect(*bitmap, {x, y, x + 1, y + 1}, painting(x, y));
    }
    pictures.uncorrected = bitmap;
  }

  FrameSettings run(int type = motif::standard) {
    FrameSettings frame = plain;
    setImageType(frame, type);
    EXPECT_TRUE(runImageAutomatic(frame, pictures, conditions));
    return frame;
  }
  ChannelCurveBlock red(int type = motif::standard) { return run(type).toneBlocks[1]; }

  FrameSettings plain;
  PreviewPictures pictures;
  AutomaticConditions conditions;
  // Refers into `conditions`, which therefore has to be declared first.
  AutomaticSettings& options = conditions.settings;
};

TEST_F(Automatic, BringsBothPointsToTheirTargetsAtBothDepthsAndInGrey) {
  draw(ramp());
  options.highlightTarget = 4;
  // Channel 0 comes last because the switch to one channel stays in `plain`. The factor 257
  // spreads a byte over 16 bits, 255 becoming 65535.
  for (const int channel : {2, 0}) {
    if (channel == 0) plain.colorMode = FrameColorMode::oneChannel;
    const FrameSettings frame = run();
    const auto bytes = buildToneCurve8(channel, frame, withoutGamma());
    const auto words = buildToneCurve16(channel, frame, withoutGamma());
    for (const auto [level, target] : {std::array{40, 5}, {200, 245}}) {
      EXPECT_NEAR(bytes[level * 257], target, 2);
      EXPECT_NEAR(words[level * 257] / 257.0, target, 2);
    }
  }
}

TEST_F(Automatic, RemovesACastWhereTypeOptionAndShiftSaySo) {
  draw(rampWithCast);
  const FrameSettings neutral = run(motif::castAtBothEnds);
  const auto reds = buildToneCurve16(1, neutral, withoutGamma()),
             blues = buildToneCurve16(3, neutral, withoutGamma());
  // Red and blue of the same column must meet within two levels: at level 100 these are 130 and
  // 70.
  for (int level = 24; level <= 203; ++level)
    EXPECT_NEAR(reds[int((level * 1.15 + 15) * 257)], blues[int((level * 0.85 - 15) * 257)], 2 * 257)
        << level;

  // Shift reverses the option for standard and skin, while gold and evening keep the cast
  // regardless. `highlightCast` removes the cast in the highlights and leaves it in the shadows;
  // `shadowCast` does the reverse.
  const struct {
    int type;
    bool isActive, shift, inShadows, inHighlights;
  } cases[] = {
      {motif::standard, false, false, false, false},     {motif::standard, true, false, true, true},
      {motif::standard, false, true, true, true},        {motif::skin, true, true, false, false},
      {motif::gold, true, false, false, false},          {motif::evening, false, true, false, false},
      {motif::highlightCast, false, false, false, true}, {motif::shadowCast, true, false, true, false}};
  for (const auto& [type, isActive, shift, inShadows, inHighlights] : cases) {
    options.keepsCast = !isActive;
    conditions.call.invertsCastOption = shift;
    const auto blocks = run(type).toneBlocks;
    EXPECT_EQ(blocks[1].shadow != blocks[3].shadow, inShadows) << type;
    EXPECT_EQ(blocks[1].highlight != blocks[3].highlight, inHighlights) << type;
  }
}

TEST_F(Automatic, EveryTypeIsStableKeepsItsNameAndShowsItsDegree) {
  draw(rampWithCast);
  options.castRemoval = 60;
  conditions.userMotifs = {{motif::firstOfUser, "Eigen", {.values = {0, 10, -5, 0}, .isUsed = {0, 1, 1, 0}}}};
  for (const bool keepsCast : {false, true}) {
    options.keepsCast = keepsCast;
    for (int type = 0; type <= motif::firstOfUser; ++type) {
      if (type == motif::custom) continue;
      const FrameSettings frame = run(type);
      FrameSettings again = frame, full = frame;
      // A second run must not build on the first, or points and sliders would drift.
      runImageAutomatic(again, pictures, conditions);
      EXPECT_EQ(again, frame) << type;
      EXPECT_EQ(matchingImageType(frame, conditions.userMotifs, keepsCast, true), type);
      if (type == motif::highlightCast || type == motif::shadowCast) continue;
      // Full removal supplies both ends of the scale: degree 0 is red's point, 100 is blue's own.
      // With 249 and 158, a degree of 60 would give 249 - 54 = 195, as the division drops the
      // fraction.
      runImageAutomatic(full, pictures, {.settings = options, .call = {.fullCastRemoval = true}});
      const int common = full.toneBlocks[1].highlight, own = full.toneBlocks[3].highlight;
      EXPECT_EQ(frame.toneBlocks[3].highlight, common + frame.histogramSetting * (own - common) / 100)
          << type;
    }
  }
  // A contrast of -10 fits neither landscape's 15 nor standard's 0, so the search goes on to skin.
  FrameSettings edited = run(motif::landscape);
  for (ChannelCurveBlock& block : edited.toneBlocks) block.contrast = -10;
  EXPECT_EQ(matchingImageType(edited, {}, true, true), motif::skin);
}

TEST_F(Automatic, ThresholdsAndMarginDecideWhatCounts) {
  // Of 20000 pixels, 2 are at 255, 28 at 230 and 170 at 10. By default the dark ones are enough to
  // set their point, the light ones are not.
  draw([](int x, int y) { return y == 0 ? grey(x < 2 ? 255 : x < 30 ? 230 : 10) : ramp()(x, y); });
  EXPECT_EQ(std::pair(red().shadow, red().highlight), std::pair(toShort(10), toShort(200)));
  options.white.value = 0;
  EXPECT_EQ(red().highlight, 230);
  options.white.isLevels = true;
  options.white.value = 7;
  EXPECT_EQ(red().highlight, 223);
  conditions.picture.isCameraRaw = true;
  options.black.ofCameraFile = 10;
  EXPECT_EQ(std::pair(red().shadow, red().highlight), std::pair(toShort(40), toShort(224)));
  // The middle half begins at column 50, where the ramp has 40.5 + 160 * 50 / 199, about 80.
  options.marginPercent = 50;
  EXPECT_NEAR(red().shadow, 80, 1);
}

TEST_F(Automatic, MidtonesAndContrastFollowThePictureAndItsType) {
  draw(ramp(5));
  const int brightened = red().midtones;
  EXPECT_LT(brightened, -8);
  EXPECT_NEAR(red(motif::evening).midtones, brightened / 2.0, 1);
  EXPECT_GT(red(motif::night).midtones, -1);
  EXPECT_EQ(red(motif::night).highlight, 255);
  options.lightening = 0;
  EXPECT_EQ(red().midtones, 0);

  draw(ramp(0.15));
  // `lightening` is still 0 here: it stops the brightening of dark pictures, not the darkening of
  // light ones.
  EXPECT_GT(red().midtones, 8);
  EXPECT_EQ(std::pair(red(motif::snow).midtones, red(motif::snow).shadow), std::pair(toShort(0), toShort(0)));
  EXPECT_GT(red().contrast, 5);
  EXPECT_EQ(red(motif::skin).contrast, -10);
  conditions.picture.mode.transparency = true;
  EXPECT_EQ(red().contrast, 0);
}

TEST_F(Automatic, NeitherALampInTheDarkNorABurntOutChannelSetsTheWhitePoint) {
  draw([](int x, int y) { return grey(y == 0 ? 250 : x * x / 570); });
  // The first row holds one percent of the pixels at 250, far above the 69 where the others end.
  EXPECT_LT(red().highlight, 80);
  EXPECT_EQ(red(motif::evening).highlight, 250);
  EXPECT_EQ(red(motif::evening).contrast, 0);

  draw([](int x, int y) {
    return RgbColor{std::uint8_t(y == 0 ? 240 : x / 2), std::uint8_t(std::min(2 * x, 255)), 90};
  });
  // Green is at 255 from column 128 on, while red ends at 99 below the first row. Gold has one
  // common level, so red gets 255 there.
  EXPECT_LT(red(motif::castAtBothEnds).highlight, 110);
  EXPECT_EQ(red(motif::gold).highlight, 255);
}

TEST_F(Automatic, EmptyAndTinyFramesStaySound) {
  for (const int level : {0, 128, 255}) {
    draw([&](int, int) { return grey(level); });
    for (const double side : {1.0, 0.01}) {
      plain.setUprightRect({0, 0, side, side});
      const ChannelCurveBlock block = red(motif::castAtBothEnds);
      // A flat grey has no distance between its ends, so the points are held 64 levels apart,
      // within 0 to 255 even for black and white.
      EXPECT_EQ(block.highlight - block.shadow, 64);
      EXPECT_TRUE(block.shadow >= 0 && block.highlight <= 255 && std::abs(block.midtones) <= 20);
    }
  }
  plain.setUprightRect({5, 5, 1, 1});
  FrameSettings outside = plain;
  EXPECT_FALSE(runImageAutomatic(outside, pictures, conditions));
  EXPECT_FALSE(runImageAutomatic(outside, {}, conditions));
  EXPECT_EQ(outside, plain);
}

TEST_F(Automatic, ResettingTakesItBackAndLeavesTheRest) {
  draw(ramp(3));
  plain.resolution = 1234;
  FrameSettings frame = run(motif::technical), all = frame;
  // Technical sets a slider too, 20 in the shadows, so clearing the points alone would not be
  // enough.
  resetHighlightShadow(frame, {0, 255}, {0, 255});
  EXPECT_EQ(frame.toneBlocks, plain.toneBlocks);
  all.sixColorShift[2] = 30;
  resetFrameSettings(all, {});
  EXPECT_EQ(std::tie(all.toneBlocks, all.sixColorShift, all.resolution),
            std::tie(plain.toneBlocks, plain.sixColorShift, plain.resolution));
}

TEST_F(Automatic, HistogramsCountTheTurnedFrameAndInvert) {
  draw([](int x, int y) { return grey(std::abs(x - 99.5) + std::abs(y - 49.5) < 45 ? 30 : 200); });
  // The turned square has sides of 60 pixels and corners 42.4 from the centre, inside the dark
  // diamond of 45. Its 3600 pixels of 30 count as 225 once inverted; one from outside would show
  // up at 55.
  plain.setUprightRect({0.55, 0.05, 0.9, 0.9});
  plain.frameRect = {0.7, 0.2, 0.6, 0.6};
  plain.rotationAngle = float(degreesToRadians(45));
  plain.invert = 1;
  const DibHistograms counts = FrameHistogram(pictures, plain);
  EXPECT_NEAR(counts.luminance[225], 3600, 200);
  EXPECT_EQ(counts.red[55], 0U);
}

TEST_F(Automatic, AQuickCountOfALargeFrameGivesTheSameBars) {
  const auto bitmap = std::make_shared<Bitmap>(1800, 900, 32);
  fillBitmapRect(*bitmap, {0, 600, 1800, 900}, grey(200));
  pictures.uncorrected = bitmap;
  pictures.geometry.area = bitmap->bounds();
  // The comparison is exact, so the quick count must reach the totals of the full one, not just
  // its proportions.
  EXPECT_EQ(FrameHistogram(pictures, plain, {.isQuick = true}).red, FrameHistogram(pictures, plain).red);
}

TEST_F(Automatic, DullHuesGainSaturationLoudOnesLoseAndAbsentOnesStay) {
  draw([](int x, int) { return x < 100 ? RgbColor{140, 120, 120} : RgbColor{20, 30, 240}; });
  const auto measured = measureSixSectorValues(*pictures.uncorrected, pictures.geometry, plain).value();
  const auto normal = computeSixCorrectionValues(measured, 0);
  EXPECT_GT(normal[0], 0);
  EXPECT_LT(normal[4], 0);
  // No pixel has this hue, so it is measured as the neutral saturation, which normal strength
  // leaves alone.
  EXPECT_EQ(normal[2], 0);
  EXPECT_GT(computeSixCorrectionValues(measured, 30)[0], normal[0]);
}

}  // namespace
