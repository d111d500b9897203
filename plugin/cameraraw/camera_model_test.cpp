/*
 * Tests the camera model, the tone curves and the storing of raw settings. The balance is checked
 * by a round trip from temperature and tint to gains and back, the curves against values computed
 * directly, and the store by what it hands back for sound and unsound records.
 */
#include "cameraraw/camera_model.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "cameraraw/camera_curves.h"
#include "cameraraw/raw_settings.h"
#include "platform/files/temporary_file.h"
#include "settings/stores/record_store.h"

namespace {

std::vector<std::uint16_t> ramp() {
  std::vector<std::uint16_t> table(65536);
  std::iota(table.begin(), table.end(), 0);
  return table;
}

TEST(CameraModel, TemperatureAndTintReturnFromTheirGains) {
  RawCameraRecord withMatrix;
  withMatrix.matrix = {1.7, -0.6, -0.1, -0.2, 1.6, -0.4, 0.05, -0.55, 1.5};
  withMatrix.daylight = {2.2, 1.35};
  // The second camera is a default record, so the round trip is also tried without a special
  // matrix.
  for (const RawCameraRecord& camera : {withMatrix, RawCameraRecord()}) {
    // Starts at extremes that any gains beat, so the first temperature passes the comparison.
    BalanceGains cooler{0, 1e9};
    for (double temperature = 2000; temperature <= 15000; temperature += 250) {
      CblCameraModel there(camera), back(camera);
      // The tint of 1 comes last on purpose: the gains it leaves behind are compared between
      // temperatures below.
      for (const double tint : {0.5, 2.0, 1.0}) {
        there.setTemperature(temperature, tint);
        back.setGains(there.settings().gains, BalanceKind::measured);
        EXPECT_NEAR(back.settings().temperature / temperature, 1, 0.002);
        EXPECT_NEAR(back.settings().tint / tint, 1, 0.002);
      }
      EXPECT_GT(there.settings().gains.red, cooler.red);
      EXPECT_LT(there.settings().gains.blue, cooler.blue);
      cooler = there.settings().gains;
    }
    EXPECT_NEAR(CblCameraModel(camera).settings().temperature, 6504, 15) << "the matrix is made for D65";
  }
}

TEST(CameraCurves, TheBaseCurveLiftsTheMiddleAndKeepsTheEnds) {
  std::vector<std::uint16_t> values{0, 5000, 10000};
  // With 10001 levels the top is 10000, so 5000 is exactly the middle.
  contrastCurve16(values, 10001);
  EXPECT_EQ(values, (std::vector<std::uint16_t>{0, 6899, 10000}));
}

TEST(CameraCurves, ExposureAndBalanceWorkOnLinearValues) {
  struct Case {
    double balance, exposure;
    int channel;
    double stops;
  };
  // Channel 0 gets exposure alone and green ignores the balance; red gets half of it added, so 1 +
  // 1 / 2 is 1.5 stops, and blue gets half taken off.
  for (const auto [balance, exposure, channel, stops] :
       {Case{0, 0, 1, 0}, {0, 1, 0, 1}, {1, -1, 2, -1}, {1, 1, 1, 1.5}, {1, 0, 3, -0.5}}) {
    std::vector<std::uint16_t> table = ramp();
    applyCameraToneCurve(balance, table, channel, exposure);
    EXPECT_TRUE(std::ranges::is_sorted(table));
    const double k = std::exp2(stops);
    for (const int level : {0, 300, 20000, 50000, 65535}) {
      const double x = std::pow(level / 65535.0, 2.2);
      // The tolerance covers rounding to whole levels, up to 0.5, and a little for the
      // interpolation between powers.
      EXPECT_NEAR(table[level], 65535 * std::pow(k * x / (1 + (k - 1) * x), 1 / 2.2), 0.7) << stops;
    }
  }
}

TEST(RawSettings, OnlySoundOnesComeBackFromTheStore) {
  const TemporaryFile file("picture.prf");
  TaggedRecordFile store;
  store.open(file.path());
  const RawDevelopmentSettings sound{.balance = BalanceKind::byHand, .exposure = -1.5, .gains = {2, 1.5}};
  RawDevelopmentSettings first{.temperature = 3200, .gains = {1.2, 2.4}};
  EXPECT_EQ(loadRawSettings(store, first), first);
  ASSERT_TRUE(saveRawSettings(store, sound));
  EXPECT_EQ(loadRawSettings(store, first), sound);
  // Several of these also carry a valid exposure of 1, which must not come through: one bad field
  // rejects the whole record.
  for (const RawDevelopmentSettings& unsound :
       {RawDevelopmentSettings{.version = 2, .exposure = 1, .gains = {}},
        {.balance = BalanceKind(3), .gains = {}},
        {.exposure = NAN, .gains = {}},
        {.exposure = 1, .temperature = 100, .gains = {}},
        {.exposure = 1, .gains = {0, 1}}}) {
    saveRawSettings(store, unsound);
    // A sound record was stored before, so getting the fallback shows that it was replaced and the
    // new one refused.
    EXPECT_EQ(loadRawSettings(store, first), first);
  }
  // The exposure is taken over, while the temperature of 3200 and the gains stay those of the
  // picture.
  const RawDevelopmentSettings adopted = adoptRawSettings({.exposure = 2, .gains = {}}, first);
  first.exposure = 2;
  EXPECT_EQ(adopted, first) << "as shot is each picture's own balance";
}

}  // namespace
