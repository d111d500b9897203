/*
 * Checks the conversion, its stored settings, presets and editing. Colours with known results go
 * through each of the three modes, and whole rows are compared with the conversion of single
 * colours. The fixture gives the storage test an empty store in a temporary file, while the preset
 * test works on record bytes alone. Settings are spoilt on purpose before saving, since the repair
 * happens on loading.
 */
#include "colorcorrection/grey_conversion.h"

#include <gmock/gmock.h>

#include "platform/files/temporary_file.h"

namespace {

using testing::ElementsAre;

GreyConversionSettings settingsWith(GreyMode mode, std::array<double, 3> weights = {0.5, 0.25, 0.25}) {
  GreyConversionSettings settings;
  settings.mode = mode;
  settings.weights = weights;
  return settings;
}

TEST(GreyConversion, KnowsThreeRules) {
  const GreyConversion mean, weighted(settingsWith(GreyMode::weights));
  EXPECT_FALSE(mean.isGreyConversionActive());
  EXPECT_EQ(mean.greyValueOfRgb<std::uint8_t>(10, 20, 31), 20);
  EXPECT_TRUE(weighted.isGreyConversionActive());
  // 100 + 5.25 + 2.5 is 107.75, and the fraction is cut off.
  EXPECT_EQ(weighted.greyValueOfRgb<std::uint8_t>(200, 21, 10), 107);
  EXPECT_EQ(weighted.greyValueOfRgb<std::uint16_t>(65535, 65535, 65535), 65535);

  GreyConversionSettings settings = settingsWith(GreyMode::sixSectors);
  EXPECT_FALSE(GreyConversion(settings).isGreyConversionActive());
  // Cells 0 and 3 are the lightness pair in the row of red. Twelve sectors lie 30 degrees apart,
  // so green has row 4 there, with its pair at 1 and 4. Each mode must ignore the grid of the
  // other, which shows in the plain mean of 255 / 3 = 85.
  settings.sixSectorValues[0] = settings.sixSectorValues[3] = -20;                       // lighter reds
  settings.twelveSectorValues[4 * 6 + 1] = settings.twelveSectorValues[4 * 6 + 4] = 10;  // darker greens
  EXPECT_EQ(GreyConversion(settings).greyValueOfRgb<std::uint8_t>(255, 0, 0), 118);
  EXPECT_EQ(GreyConversion(settings).greyValueOfRgb<std::uint8_t>(0, 255, 0), 85);
  settings.mode = GreyMode::twelveSectors;
  EXPECT_EQ(GreyConversion(settings).greyValueOfRgb<std::uint8_t>(255, 0, 0), 85);
  EXPECT_EQ(GreyConversion(settings).greyValueOfRgb<std::uint8_t>(0, 255, 0), 77);
}

TEST(GreyConversion, KeepsGreysWithEveryWeight) {
  for (int percent = 0; percent <= 100; ++percent) {
    // The three weights add up to 1 only as far as binary fractions allow, so a product sum can
    // fall just short of the level that it should give.
    const double red = percent / 100.0, green = 0.59 * (1 - red);
    const GreyConversion weighted(settingsWith(GreyMode::weights, {red, green, 1 - red - green}));
    for (int grey = 0; grey < 256; ++grey) {
      const auto level = std::uint8_t(grey);
      ASSERT_EQ(weighted.greyValueOfRgb(level, level, level), level) << percent;
    }
  }
}

TEST(GreyConversion, ReducesRowsInPlace) {
  GreyConversionSettings settings = settingsWith(GreyMode::sixSectors);
  // Makes the second conversion a sector correction, which overwrites its working row; the first
  // is the plain mean.
  settings.sixSectorValues[10] = 50;
  for (const GreyConversion& conversion : {GreyConversion(), GreyConversion(settings)}) {
    std::vector<std::uint16_t> rows;
    // The product wraps round at 65536, which scatters the samples over the range.
    for (int i = 0; i < 2 * 3 * 50; ++i) rows.push_back(std::uint16_t(i * 7919));
    const std::vector<std::uint16_t> before = rows;
    const ImageView rgb(rows.data(), 2, 50, 3);
    // A colour row is 3 * 50 samples long, so the stride of 150 lays each grey row over the red of
    // the same row.
    conversion.convertToGrey<std::uint16_t>(rgb, ImageView(rows.data(), 2, 50, 1, 150));
    // These are the first and last pixels of both grey rows. They have been overwritten by now, so
    // the expected values come from `before`.
    for (std::size_t i : {0U, 49U, 150U, 199U})
      EXPECT_EQ(rows[i], conversion.greyValueOfRgb<std::uint16_t>(before[i], before[i + 50], before[i + 100]))
          << i;
  }
}

class GreySettings : public testing::Test {
 protected:
  // A fatal failure in here keeps the test body from running without an open store.
  void SetUp() override { ASSERT_EQ(store.open(file.path()), StoreStatus::open); }

  TemporaryFile file{"app.prf"};
  TaggedRecordFile store;
};

TEST_F(GreySettings, ComeBackUnlessTheirWeightsAreWrong) {
  const std::array<double, 3> usual = GreyConversionSettings().weights;
  EXPECT_EQ(loadGreyConversionSettings(store).weights, usual);
  // The sum in the second case is at most a rounding error away from 1, so its weights must come
  // back unchanged. The fourth adds up to 1 exactly, but with parts outside 0 to 1.
  struct {
    std::array<double, 3> stored, loaded;
  } const cases[]{{{0.25, 0.5, 0.25}, {0.25, 0.5, 0.25}},
                  {{0.07, 1 - 0.07 - 0.9, 0.9}, {0.07, 1 - 0.07 - 0.9, 0.9}},
                  {{0.5, 0.5, 0.5}, usual},
                  {{5, -5, 1}, usual},
                  {{std::nan(""), 0.5, 0.5}, usual}};
  for (const auto& [stored, loaded] : cases) {
    ASSERT_TRUE(saveGreyConversionSettings(store, settingsWith(GreyMode::weights, stored)));
    const GreyConversionSettings settings = loadGreyConversionSettings(store);
    EXPECT_EQ(settings.weights, loaded);
    EXPECT_EQ(settings.mode, GreyMode::weights);
  }
  EXPECT_EQ(store.getRecordName("GrL2", 0), "GrayLightness-Defaults");
}

TEST(GreyPresets, GiveTheirValuesAndLeaveTheMode) {
  GreyConversionSettings dark = settingsWith(GreyMode::weights, {0.25, 0.5, 0.25}), current;
  dark.sixSectorValues[0] = 7;
  // `current` is in six-sector mode, where the 7 in cell 0 makes the difference.
  EXPECT_FALSE(matchesGreyPreset(bytesOfRecord(dark), current));
  // Twelve bytes are too few for a record of 4056.
  EXPECT_FALSE(takeGreyPreset(RecordBytes(12), current));
  EXPECT_TRUE(takeGreyPreset(bytesOfRecord(dark), current));
  EXPECT_EQ(current.mode, GreyMode::sixSectors);
  EXPECT_EQ(current.weights, dark.weights);
  // Weights don't count while the mode is `sixSectors`, so the preset still matches.
  current.weights = {1, 0, 0};
  EXPECT_TRUE(matchesGreyPreset(bytesOfRecord(dark), current));
}

TEST(GreyEditing, StopsAtTheLimits) {
  GreyConversionSettings settings;
  moveGreyWeightBorder(settings.weights, 0, 1.2);
  // Blue keeps its 0.11 and green its least share of 0.05, which leaves 0.84 for red.
  EXPECT_THAT(settings.weights, ElementsAre(0.84, 0.05, 0.11));
  moveGreyWeightBorder(settings.weights, 1, 1);
  // Blue shrinks to 0.05 and green gains the difference; red isn't next to this border and stays.
  EXPECT_THAT(settings.weights, ElementsAre(0.84, 0.11, 0.05));

  stepGreyBrightness(settings, 4, 995);
  stepGreyBrightness(settings, 4, 10);
  // 995 + 10 stops at 999, in both cells of the pair.
  EXPECT_EQ(greyBrightness(settings, 4), 999);
  EXPECT_EQ(settings.sixSectorValues[6 * 4 + 4], 999);
}

}  // namespace
