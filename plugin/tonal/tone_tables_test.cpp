#include "tonal/tone_tables.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

#include "platform/data_error.h"
#include "settings/frames/frame_defaults.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/lookup_table.h"
#include "tonal/spline.h"

namespace {

using testing::Each;
using testing::ElementsAre;

FrameSettings neutralFrame() {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, true);
  frame.colorMode = FrameColorMode::color;
  return frame;
}

template <class Sample>
std::vector<Sample> identity(int levels) {
  std::vector<Sample> table(levels);
  std::iota(table.begin(), table.end(), Sample(0));
  return table;
}

TEST(Spline, RunsThroughItsPoints) {
  std::vector<std::uint8_t> table(256);
  sampleSplineTo8BitTable(std::array{0, 255}, std::array{255, 0}, table);
  for (int i = 0; i < 256; ++i) ASSERT_EQ(table[i], 255 - i);

  const std::array x{0, 40, 100, 200, 255}, y{0, 90, 110, 140, 250};
  sampleSplineTo8BitTable(x, y, table);
  for (std::size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(table[x[i]], y[i], 1);
}

TEST(Spline, SurvivesPointsThatMeetOrCross) {
  std::vector<std::uint16_t> table(1000);
  sampleIntSplineTo16BitTable(std::array{0, 50, 50, 40, 255}, std::array{0, 50, 60, 70, 255}, table);
  EXPECT_EQ(table.front(), 0);
  EXPECT_EQ(table.back(), 255);
}

TEST(GammaTable, HoldsRoundedPowers) {
  for (const double gamma : {0.4, 1.0, 1.8, 2.2, 3.0}) {
    const std::vector<std::uint16_t> table = buildGammaTable(65536, 65536, gamma);
    for (int i = 0; i < 65536; ++i)
      ASSERT_EQ(table[i], int(65535 * std::pow(i / 65535.0, 1 / gamma) + 0.5)) << i << " at gamma " << gamma;
  }
  const std::vector<std::uint16_t> steep = buildGammaTable(65536, 65536, 2.2),
                                   gentle = buildGammaTable(65536, 65536, 2.2, true);
  EXPECT_EQ(steep[1], 424);
  EXPECT_LT(gentle[1], 20);
  EXPECT_EQ(steep[1000], gentle[1000]) << "the straight start ends before";
  EXPECT_NEAR(steep[960], gentle[960], 2);
}

TEST(ToneCurve, OfANeutralFrameChangesNothing) {
  const FrameSettings frame = neutralFrame();
  ToneConditions conditions;
  conditions.gamma = ToneGamma(1);
  for (int channel = 0; channel < 4; ++channel) {
    EXPECT_EQ(buildToneCurve16(channel, frame, conditions), identity<std::uint16_t>(65536));
    EXPECT_EQ(buildToneCurve8(channel, frame, conditions, 256), identity<std::uint8_t>(256));
    EXPECT_EQ(buildGradationTable(channel, frame, conditions), identity<std::uint8_t>(256));
  }
}

TEST(ToneCurve, RisesAndFallsToTheCompressionRange) {
  FrameSettings frame = neutralFrame();
  ChannelCurveBlock& block = frame.toneBlocks[1];
  block.shadow = 30;
  block.highlight = 200;
  block.outputMin = 20;
  block.outputMax = 235;
  block.compressionMin = 10;
  block.compressionMax = 245;
  ToneConditions conditions;
  std::vector<std::uint8_t> table = buildGradationTable(1, frame, conditions);
  EXPECT_THAT((std::array{table[0], table[15], table[30], table[115], table[200], table[255]}),
              ElementsAre(10, 15, 20, 127, 235, 245));
  EXPECT_LT(table[210], 245);

  conditions.shortShoulder = true;
  table = buildGradationTable(1, frame, conditions);
  EXPECT_EQ(table[209], 244);
  EXPECT_THAT(std::span(table).subspan(210), Each(245));

  block.shadow = 22;
  block.outputMin = 15;
  block.compressionMin = 0;
  EXPECT_EQ(buildGradationTable(1, frame, conditions)[11], 8) << "half a level is rounded up";
}

TEST(ToneCurve, IsTheSameForBothDepths) {
  FrameSettings frame = neutralFrame();
  ChannelCurveBlock& block = frame.toneBlocks[2];
  block.contrast = 25;
  block.midtones = -12;
  block.shadow = 12;
  block.highlight = 240;
  ToneConditions conditions;
  conditions.gamma = ToneGamma(1);
  const auto expectSameCurve = [&] {
    const std::vector<std::uint8_t> bytes = buildGradationTable(2, frame, conditions);
    const std::vector<std::uint16_t> words = buildToneCurve16(2, frame, conditions);
    for (int i = 0; i < 256; ++i) ASSERT_NEAR(bytes[i], words[i * 257] / 257.0, 1.5) << "level " << i;
  };
  expectSameCurve();
  block.inputLevels = {0, 32, 64, 64, 60, 224, 255};  // several channels were edited at once
  expectSameCurve();
}

TEST(Fixpoints, BendTheTable) {
  FrameSettings frame = neutralFrame();
  frame.fixpointPositions[0] = {0.3, 0.4};
  frame.toneBlocks[1].fixpointLevels[0] = {128, 153};
  ToneConditions conditions;
  const std::vector<std::uint8_t> table = buildGradationTable(1, frame, conditions);
  EXPECT_THAT((std::array{table[0], table[64], table[128], table[200], table[255]}),
              ElementsAre(0, 77, 153, 211, 255));
  EXPECT_EQ(buildGradationTableNoFixpoints(1, frame, conditions), identity<std::uint8_t>(256));
  EXPECT_EQ(buildGradationTable(2, frame, conditions), identity<std::uint8_t>(256));
}

TEST(Fixpoints, KeepOneOrderInAllChannels) {
  CblCurveFixpointSet set;
  const auto at = [](double red, double green) {
    return ToneFixpoint{
        .position = {red, green}, .inputLevels = {0, red, green, 0}, .outputLevels = {0, red, green, 0}};
  };
  EXPECT_FALSE(set.addFixpoint({})) << "no levels";
  EXPECT_TRUE(set.addFixpoint(at(0.8, 0.7)));
  EXPECT_TRUE(set.addFixpoint(at(0.2, 0.1)));
  EXPECT_FALSE(set.addFixpoint(at(0.5, 0.9))) << "below the first in red, above it in green";
  EXPECT_TRUE(set.addFixpoint(at(0.5, 0.5)));
  EXPECT_TRUE(set.addFixpoint(at(0.6, 0.6)));
  EXPECT_FALSE(set.addFixpoint(at(0.9, 0.9))) << "a fifth one";

  FrameSettings frame = neutralFrame();
  storeCurveFixpoints(set, frame);
  EXPECT_EQ(frame.fixpointPositions[1], (DoublePoint{0.2, 0.1}));
  EXPECT_EQ(frame.toneBlocks[1].fixpointLevels[2], (CurveFixpoint{128, 128}));
  std::vector<std::uint16_t> table = identity<std::uint16_t>(256);
  loadCurveFixpoints(frame).applyToTable(table, {0, 255, 0, 255, 256}, 1);
  EXPECT_EQ(table, identity<std::uint16_t>(256)) << "each level is sent to itself";

  frame.toneBlocks[1].fixpointLevels[0] = {300, -5};
  const ToneFixpoint damaged = loadCurveFixpoints(frame).fixpoints()[0];
  EXPECT_EQ(damaged.inputLevels[1], 1);
  EXPECT_EQ(damaged.outputLevels[1], 0);
}

TEST(NegativeTable, TurnsTheFilmRangeAround) {
  FrameSettings frame = neutralFrame();
  frame.filmParameters[1] = {0.25f, 0.75f};
  ToneConditions conditions;
  conditions.negative = conditions.highBitSource = true;
  conditions.gamma = ToneGamma(1);
  conditions.buildFilmCurve = [](ToneConditions::Table table, double x0, double x1, double y0, double y1, int,
                                 const FrameSettings&, double) {
    for (int i = int(x0); i <= int(x1); ++i) table[i] = std::uint16_t(y0 + (i - x0) * (y1 - y0) / (x1 - x0));
  };
  const std::vector<std::uint16_t> table = buildToneGammaTable(1024, 1, frame, conditions);
  EXPECT_TRUE(std::ranges::is_sorted(table, std::greater()));
  EXPECT_EQ(table[200], 1023);
  EXPECT_NEAR(table[512], 511, 2);
  EXPECT_EQ(table[800], 0);

  conditions.invertNegative = false;
  EXPECT_EQ(buildToneGammaTable(1024, 1, frame, conditions), identity<std::uint16_t>(1024));
}

TEST(CalibratedTable, NeedsGreySteps) {
  ToneConditions conditions;
  conditions.calibrated = true;
  conditions.gamma = ToneGamma(1);
  EXPECT_THROW(buildToneGammaTable(256, 1, neutralFrame(), conditions), DataError);
  conditions.greyStepCurvePoints = [](int count, int range, int color) {
    return std::vector<DoublePoint>{
        {0, 0}, {count / 2.0, range * 0.25 * (color + 1)}, {double(count), double(range)}};
  };
  EXPECT_EQ(buildToneGammaTable(256, 1, neutralFrame(), conditions)[128], 64) << "red";
  EXPECT_EQ(buildToneGammaTable(256, 2, neutralFrame(), conditions)[128], 128) << "green";
  EXPECT_EQ(buildToneGammaTable(256, 3, neutralFrame(), conditions)[128], 192) << "blue";
}

TEST(LookupTable, InverseUndoesACurve) {
  const std::vector<std::uint16_t> gamma = buildGammaTable(65536, 65536, 1.8);
  const std::vector<std::uint16_t> tone = buildGammaTable(65536, 65536, 0.8);
  const std::vector<std::uint16_t> after = composeWithInverse<std::uint16_t, std::uint16_t>(tone, gamma);
  const std::vector<std::uint16_t> inverse = invertTable16(gamma);
  for (int i = 0; i < 65536; i += 97) {
    ASSERT_NEAR(after[gamma[i]], tone[i], 2) << i;
    ASSERT_NEAR(inverse[gamma[i]], i, 2) << i;
  }
}

TEST(LookupTable, IsReadBetweenItsEntries) {
  const std::vector<std::uint8_t> table{10, 10, 20, 40};
  EXPECT_EQ(findInTable(table, 5), 0);
  EXPECT_EQ(findInTable(table, 30), 2.5);
  EXPECT_EQ(findInTable(table, 41), 3);
  EXPECT_THAT(resampleTable16(std::vector<std::uint16_t>{0, 100, 255}, 256, 5, 65536),
              ElementsAre(0, 12850, 25700, 45618, 65535));
}

}  // namespace
