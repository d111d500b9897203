/*
 * Checks how a frame's sharpening and descreening choices are offered, stored and turned into
 * numbers. The tests fill a default `FrameSettings` by hand, call one function and read the result
 * back from the frame's fields or the return value. Expected values are worked out from small
 * tables and lists, so a changed rounding or limit shows up as a different number.
 */
#include "sharpen/filter_settings.h"

#include <gmock/gmock.h>

namespace {

using enum EblFilterMode;
using testing::ElementsAre;

TEST(FilterModes, AreOfferedAsTheSourceAllows) {
  EXPECT_THAT(offeredFilterModes({}, false), ElementsAre(none, unsharpMask, tolx));
  // One step less and two steps more surround the normal mode, strongest first. The descreening
  // modes stand before the last entry.
  EXPECT_THAT(offeredFilterModes(AutoSharpenLevels{.less = 1, .more = 2}, true),
              ElementsAre(none, autoSharpenMore2, autoSharpenMore, autoSharpen, autoSharpenLess, unsharpMask,
                          descreen, descreenAndUnsharpMask, autoDescreenIntense, autoDescreen,
                          autoDescreenKeepText, tolx));
}

TEST(FilterModes, BringTheirSwitches) {
  FrameSettings frame;
  frame.filterMode = descreenAndUnsharpMask;
  // The frame goes through all picks in turn, so a later expectation also proves that switches
  // left by the pick before it were cleared.
  pickFilterMode(frame, descreen);
  EXPECT_EQ(frame.filterMode, descreenAndUnsharpMask) << "descreening with the mask is kept";
  EXPECT_TRUE(frame.inScanFilter && frame.autoDescreen && !frame.autoDescreenIntense);
  pickFilterMode(frame, autoDescreenKeepText);
  EXPECT_TRUE(frame.inScanFilter && !frame.autoDescreen && frame.autoDescreenIntense &&
              frame.descreenKeepText);
  pickFilterMode(frame, autoDescreenIntense);
  EXPECT_TRUE(!frame.descreenFlag && !frame.descreenKeepEdges);
  pickFilterMode(frame, unsharpMask);
  EXPECT_FALSE(frame.inScanFilter || frame.autoDescreenIntense);
}

TEST(DeviceSharpening, LiesBetweenTheEntriesOfTheTable) {
  // Entries are resolution, radius, strength. At 400 the strength is a third of the way from 40 to
  // 100, hence 60; below 300 and above 1200 the outermost entry holds.
  const std::array<SharpeningTableEntry, 3> table{{{300, 3, 40}, {600, 4, 100}, {1200, 8, 200}}};
  const auto strengthAndClass = [&](int resolution, float scale = 100) {
    FrameSettings frame;
    frame.filterMode = autoSharpenLess2;
    frame.resolution = std::int16_t(resolution);
    frame.scaleX = frame.scaleY = scale;
    interpolateDeviceSharpening(frame, table);
    return std::pair<int, int>(frame.usmStrength, frame.usmRadiusClass);
  };
  EXPECT_EQ(strengthAndClass(100), std::pair(40, 0));
  EXPECT_EQ(strengthAndClass(400), std::pair(60, 0));
  EXPECT_EQ(strengthAndClass(600), std::pair(100, 1));
  // 300 at 300 percent counts as 900, halfway between the last two entries, so the strength is
  // 150.
  EXPECT_EQ(strengthAndClass(300, 300), std::pair(150, 2));
  EXPECT_EQ(strengthAndClass(2400), std::pair(200, 2));

  FrameSettings own;
  own.filterMode = unsharpMask;
  own.usmStrength = 70;
  interpolateDeviceSharpening(own, table);
  EXPECT_EQ(own.usmStrength, 70) << "the user's own mask";
}

TEST(Descreening, ChoosesItsResolution) {
  const std::array offered{75, 300, 500, 600, 1200};
  struct Case {
    int resolution;
    bool steps, keepEdges, moderate;
    int expected, filterSize;
  };
  // 700 goes up to 800 with `steps`, while 799 without it stays. 800 and 1600 are expected
  // although `offered` lacks them.
  for (const Case& test : {Case{300, false, false, true, 600, 17}, Case{300, false, true, true, 500, 17},
                           Case{500, true, false, true, 600, 17}, Case{700, true, false, true, 800, 21},
                           Case{799, false, false, true, 799, 21}, Case{800, true, false, false, 1200, 33},
                           Case{1200, true, false, false, 1600, 33}, Case{999, false, false, false, 999, 25},
                           Case{2000, true, false, true, 2000, 21}}) {
    FrameSettings frame;
    frame.resolution = std::int16_t(test.resolution);
    frame.scaleX = 100;
    frame.descreenKeepEdges = test.keepEdges;
    frame.descreenFlag = test.moderate;
    chooseDescreenScanResolution(frame, offered, test.steps);
    EXPECT_EQ(frame.resolution, test.expected) << test.resolution;
    EXPECT_EQ(frame.descreenValueB, test.filterSize) << test.resolution;
  }
}

TEST(ScreenFrequency, IsReadFromListTexts) {
  EXPECT_EQ(parseScreenFrequencyText("Zeitung (grob) (85 lpi)"), 85);
  // Lines per centimetre are converted: 85 * 2.54 = 215.9, rounded to 216.
  EXPECT_EQ(parseScreenFrequencyText("Zeitung (85 lpcm)"), 216);
  for (const char* text : {"Zeitung", "Zeitung (85 lpi", "Zeitung ()", "Zeitung (85)", "Zeitung (lpi)", ")("})
    EXPECT_EQ(parseScreenFrequencyText(text), 0) << text;
}

TEST(ScreenFrequency, StaysWithinWhatThePictureCarries) {
  const std::array resolutions{100, 300, 600, 1200, 4800};
  ScreenFrequencyRange range{.width = 8,
                             .height = 12,
                             .resolutions = resolutions,
                             .lowestScale = 10,
                             .highestScale = 400,
                             .pictureResolution = 600};
  EXPECT_EQ(clampScreenFrequency(2000, range), 600);
  EXPECT_EQ(clampScreenFrequency(5, range), 10);
  range.pictureResolution = 200;
  EXPECT_EQ(clampScreenFrequency(2000, range), 400);
  // A range without resolutions or limits must leave the frequency alone.
  EXPECT_EQ(clampScreenFrequency(150, {}), 150);

  FrameSettings frame;
  frame.resolution = 300;
  EXPECT_EQ(setScreenFrequency(frame, 150.9), 150);
  // The stored value is 0.8 * 150.9 / 300 = 0.4024, from the unrounded frequency, though 150 is
  // returned. At resolution 100 the same formula would give 1.2, and the expected 0.8 shows the
  // cap.
  EXPECT_NEAR(frame.detectedScreen, 0.4024, 1e-9);
  frame.resolution = 100;
  setScreenFrequency(frame, 150);
  EXPECT_NEAR(frame.detectedScreen, 0.8, 1e-6);
}

}  // namespace
