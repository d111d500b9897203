/*
 * Checks the infrared chain on made-up scans whose right answer is known: first the shift,
 * crosstalk and statistics of a whole picture, then the numbers derived from them, then the
 * filter's verdict on single pixels. The filter tests build small planes by hand, mostly with one
 * dusty pixel in the middle, and compare its code in the map. The last one also runs fillDefects
 * on the map.
 */
#include <gtest/gtest.h>

#include "retouch/infrared/infrared_filter.h"
#include "retouch/infrared/shift_search.h"
#include "retouch/test_dusty_scan.h"

namespace {

TEST(InfraredStudy, FindsShiftAndCrosstalk) {
  const DustyScan<std::uint16_t> scan(420, 300, {-20, 7});
  Progress progress;
  const auto visible = keepWholePicture(*scan.visibleRows(), {}, progress),
             infrared = keepWholePicture(*scan.infraredRows(), {}, progress);
  // This model may be off by 25 columns and 15 rows, so the shift lies well inside the range.
  InfraredScan scanner{.resolution = 2400, .makerId = 8, .modelNumber = 501, .isScannedAlongRows = true};
  EXPECT_EQ(measureAlignment(*visible, *infrared, scanner, progress), (Point{-20, 7}));
  // At -20 the best score is at the end of the range, where searchAlignmentInBand gives nothing,
  // so no band has a say.
  scanner.modelNumber = 1;  // its range ends at 20
  EXPECT_EQ(measureAlignment(*visible, *infrared, scanner, progress), Point{});

  const InfraredStatistics statistics = gatherStatistics(*visible, *infrared, {-20, 7}, progress);
  ASSERT_EQ(statistics.crosstalk.size(), 3U);
  for (int c = 0; c < 3; ++c) EXPECT_NEAR(statistics.crosstalk[c], 0.1 - 0.03 * c, 0.02);
  // The shift of -20 leaves the last 20 of 420 columns without infrared, and that of 7 the first 7
  // rows.
  EXPECT_EQ(statistics.exposed, (Rect{0, 7, 400, 300}));
  EXPECT_GT(statistics.residueLevel, 20);
}

TEST(InfraredStudy, ResidueLevelIsThatOfTheStrongest) {
  ResidueHistogram histogram{};
  EXPECT_EQ(residueLevel(histogram, 10), -1);
  // Each bin counts 10 of 20. Bin 200 alone exceeds the 10 percent, so bin 50 is never reached.
  histogram[50] = histogram[200] = 100;
  EXPECT_EQ(residueLevel(histogram, 10), 200);
}

TEST(InfraredTuning, FollowsScannerResolutionAndCrosstalk) {
  const auto strengthFor = [](const InfraredScan& scan, const InfraredStatistics& statistics) {
    DefectRemovalSettings settings;
    estimateAutomaticStrength(settings, scan, statistics);
    return settings.infraredThreshold;
  };
  const InfraredStatistics weak{{0.15}, -1, {}}, strong{{0.0, -0.19}, -1, {}};
  // 6 for the resolution, and 2 because 50 is below the steps 80 and 60.
  EXPECT_EQ(strengthFor({.resolution = 300}, {{}, 50, {}}), 8);
  EXPECT_EQ(strengthFor({.resolution = 2400}, {{}, 90, {}}), 14);
  // The limit of this scanner is 0.18. Both start from 8 and get 4 for the unknown residue level;
  // the factor 0.15 is weak and adds 3 more, while -0.19 counts as strong by its size and adds
  // nothing.
  EXPECT_EQ(strengthFor({.resolution = 800, .makerId = 21, .modelNumber = 3010}, weak), 15);
  EXPECT_EQ(strengthFor({.resolution = 800, .makerId = 21, .modelNumber = 3010}, strong), 12);

  DefectRemovalSettings settings = initDefectRemovalSettings(1, true);
  settings.infraredThreshold = 20;
  const DefectEngineTuning tuning = deriveTuning(settings, {.resolution = 4000}, strong);
  // 38.25 - 19 * 1.75 = 5. The strong crosstalk holds the spread at 10 and shortens the radius.
  EXPECT_EQ(tuning.levelTolerance, 5);
  EXPECT_DOUBLE_EQ(tuning.spread, 10);
  EXPECT_DOUBLE_EQ(tuning.radius, 5 * 0.875);
  EXPECT_DOUBLE_EQ(deriveTuning(settings, {.resolution = 4001}, {}).spread, 17.5);
}

TEST(InfraredFilter, BrightensFlattensOrHandsOver) {
  struct Case {
    int stripes, passedPercent;
    DefectCode code;
    int level;
  };
  // Column 15 lies in a bright stripe, so with stripes of 40 its clean value is 140. Dust that
  // passes 80 percent leaves 112, which is brightened again. At 40 percent the infrared is 80, the
  // level that counts as opaque, and the pixel keeps its 40.
  const Case cases[] = {{40, 80, DefectCode::repaired, 140},  // the stripe under the dust comes back
                        {0, 50, DefectCode::repaired, 100},
                        {40, 50, DefectCode::defect, 70},
                        {0, 40, DefectCode::defect, 40},
                        {40, 98, DefectCode::clean, 137}};
  const DefectLayer layer{initDefectRemovalSettings(1, true)};
  const InfraredScan scan{.resolution = 2400};
  const InfraredStatistics statistics{{}, -1, {0, 0, 31, 31}};
  for (const Case& test : cases) {
    Image<std::uint8_t> visible(31, 31, 1);
    InfraredPlane<std::uint8_t> infrared{visible, statistics.exposed};
    for (int i = 0; i < 31 * 31; ++i) {
      const int percent = i == 15 * 31 + 15 ? test.passedPercent : 100;
      visible.view().data[i] = std::uint8_t((100 + (i % 31 / 4 % 2) * test.stripes) * percent / 100);
      infrared.samples.view().data[i] = std::uint8_t(2 * percent);
    }
    const DefectMap map =
        InfraredFilter(layer, scan, statistics).filterBand(visible.view(), infrared, {}, Progress());
    EXPECT_EQ(map.view().row(15)[15], test.code) << test.passedPercent;
    EXPECT_NEAR(visible.view().row(15)[15], test.level, 1) << test.passedPercent;
  }
}

/// A negative whose densest film is white already, so that dust on it can't get whiter.
InfraredScan scanWithWhiteClouds() {
  // Light up to 90 * 256 gives white, and above that the sample falls by one for each step of
  // light. The inverse can therefore answer white only with 90 * 256, however little light there
  // was.
  constexpr int densest = 90 * 256;
  InfraredScan scan{.resolution = 2400, .isInverted = true};
  for (int c = 0; c < 3; ++c) {
    for (int i = 0; i < 65536; ++i) {
      scan.forward[c].push_back(std::uint16_t(65535 - std::max(i - densest, 0)));
      scan.inverse[c].push_back(std::uint16_t(std::min(65535 - i + densest, 65535)));
    }
  }
  return scan;
}

TEST(InfraredFilter, FillsWhatDustHasMadeWhiteOnANegative) {
  constexpr int side = 31, middle = 15;
  const InfraredScan scan = scanWithWhiteClouds();
  const InfraredStatistics statistics{{}, -1, {0, 0, side, side}};
  // In the middle column the light is 110 or 210. Dust leaves 88 of the 110, which is below 90 and
  // so white, and 168 of the 210, which still has a tone. One lost channel can be repaired from
  // the others; with two lost the pixel must be filled.
  for (const int whiteChannels : {1, 2}) {
    Image<std::uint8_t> visible(side, side, 3);
    InfraredPlane<std::uint8_t> infrared{Image<std::uint8_t>(side, side, 1), statistics.exposed};
    for (int i = 0; i < side * side; ++i) {
      const int y = i / side, x = i % side;
      const double passed = x == middle && y == middle ? 0.8 : 1;
      infrared.samples.view().row(y)[x] = std::uint8_t(200 * passed);
      for (int c = 0; c < 3; ++c) {
        const int light = int((c < whiteChannels ? 80 : 180) + x / 4 % 2 * 30) * 256;
        visible.view().plane(y, c)[x] = std::uint8_t(scan.forward[c][std::size_t(light * passed)] >> 8);
      }
    }
    const DefectMap map = InfraredFilter(DefectLayer{initDefectRemovalSettings(1, true)}, scan, statistics)
                              .filterBand(visible.view(), infrared, {}, Progress());
    EXPECT_EQ(map.view().row(middle)[middle], whiteChannels == 1 ? DefectCode::repaired : DefectCode::defect);
  }
}

TEST(InfraredFilter, ASmearOnWhiteCloudsLeavesNoDarkMark) {
  constexpr int side = 90, blotEnd = 30, smearEnd = 50;
  const InfraredScan scan = scanWithWhiteClouds();
  const InfraredStatistics statistics{{}, -1, {0, 0, side, side}};
  Image<std::uint8_t> visible(side, side, 3);
  InfraredPlane<std::uint8_t> infrared{Image<std::uint8_t>(side, side, 1), statistics.exposed};
  std::ranges::fill(std::span(visible.view().data, 3 * side * side), std::uint8_t(255));
  for (int i = 0; i < side * side; ++i) {
    const int x = i % side;
    // Opaque up to column 29, then a smear that rises from 140 to 197 at column 49, and clear film
    // at 200.
    infrared.samples.view().data[i] = std::uint8_t(x < blotEnd ? 0 : 200 - std::max(smearEnd - x, 0) * 3);
  }
  const DefectMap map = InfraredFilter(DefectLayer{initDefectRemovalSettings(1, true)}, scan, statistics)
                            .filterBand(visible.view(), infrared, {}, Progress());
  fillDefects(visible.view(), map.view(), infraredFillRule(scan), Progress());
  EXPECT_EQ(std::ranges::min(visible.view().row(side / 2)), 255);
}

}  // namespace
