/*
 * Checks that records come from the right store and that a run follows them. Each test prepares
 * stores, files or settings, calls readRecords where records matter, and then looks at the records
 * or at samples of a finished run. Records are a snapshot: after a change to the settings,
 * readRecords must be called again.
 */
#include "pipeline/run_order.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "colormanagement/test_calibration.h"
#include "film/film_stores.h"
#include "pipeline/test_orders.h"
#include "platform/files/folders.h"
#include "platform/record_text.h"

namespace {

using testing::ElementsAre;
using testing::Pair;
using Word = std::uint16_t;

class RunOrderTest : public RoadTest {
 protected:
  RunOrderTest() {
    // Moves the user's data folder into that of the test, so it has to precede all reading and
    // writing there.
    setenv("XDG_DATA_HOME", at("data").c_str(), 1);
    EXPECT_EQ(appStore_.open(at("app.prf")), StoreStatus::open);
    EXPECT_EQ(pictureStore_.open(at("picture.prf")), StoreStatus::open);
  }

  void readRecords() {
    CblFilmProfileSet films(appStore_, FilmAccess::reading);
    order_.records = readFrameRecords(order_.frame, appStore_, pictureStore_, films, order_.settings.colors,
                                      order_.image.mode);
  }

  TaggedRecordFile appStore_, pictureStore_;
  // The three channels hold 40000, 30000 and 20000 throughout, from which the expected samples
  // below follow.
  RunOrder order_ =
      orderFor(paint<Word>(8, 6, 3, [](int, int, int channel) { return 40000 - 10000 * channel; }));
};

TEST_F(RunOrderTest, TakesTheMasksThatTheFrameNamesFromTheirStores) {
  // The right edge differs for each mask, so a mix-up of names or stores shows in the comparison.
  const auto mask = [](int right) { return StoredMask{{0, 0, 80, 60}, Region({0, 0, right, 10})}; };
  saveStoredMask(appStore_, correctionMaskType, "sky", mask(10));
  saveStoredMask(appStore_, correctionMaskType, "dust", mask(20));
  saveStoredMask(appStore_, correctionMaskType, "of another frame", mask(30));
  saveStoredMask(pictureStore_, redEyeMaskType, "eyes", mask(40));
  textToField("sky", order_.frame.colorLayers.layers[1].maskName);
  // No store has this mask, so it must be absent from the records.
  textToField("gone", order_.frame.colorLayers.layers[2].maskName);
  textToField("dust", order_.frame.defectSettings.layers[3].maskName);
  textToField("eyes", order_.frame.redEyeMaskName);
  readRecords();
  // The map is sorted by name, hence dust before sky. The mask that no layer names isn't read.
  EXPECT_THAT(order_.records.masks, ElementsAre(Pair("dust", mask(20)), Pair("sky", mask(10))));
  EXPECT_THAT(order_.records.redEyeMasks, ElementsAre(Pair("eyes", mask(40))));
}

TEST_F(RunOrderTest, TakesTheCalibrationFileOnTheRoadOfAPositive) {
  // The file carries an extension that the name in the settings leaves out.
  ASSERT_TRUE(writeFile(getAppDataFolder() + "Prints.itp", calibrationFile({})));
  order_.settings.colors.calibration = "Prints";
  readRecords();
  EXPECT_FALSE(order_.records.calibration) << "only when the settings ask for it";

  order_.settings.colors.inputMatching = InputMatching::calibration;
  readRecords();
  const auto picture = run<Word>(order_);
  constexpr int greyCurves = 600;  // those of the file move the samples a little before its grid
  // The calibration halves the first and third channels and inverts the second: 40000, 30000 and
  // 20000 become 20000, 35535 and 10000.
  EXPECT_NEAR(sampleAt(picture, 3, 3, 0), 20000, greyCurves);
  EXPECT_NEAR(sampleAt(picture, 3, 3, 1), 65535 - 30000, greyCurves);
  EXPECT_NEAR(sampleAt(picture, 3, 3, 2), 10000, greyCurves);

  // The settings still ask for the calibration; the negative alone must keep it out.
  order_.image.mode.negative = true;
  readRecords();
  EXPECT_FALSE(order_.records.calibration);
}

TEST_F(RunOrderTest, FollowsTheTransferCurvesOfTheFile) {
  for (const int percent : {50, 100, 25}) {
    // The curves stand one after another, 65536 entries for each channel. They halve 40000 to
    // 20000, keep 30000 and quarter 20000 to 5000.
    for (int level = 0; level < 65536; ++level)
      order_.image.transferFunction.push_back(Word(level * percent / 100));
  }
  const auto picture = run<Word>(order_);
  EXPECT_NEAR(sampleAt(picture, 3, 3, 0), 20000, 20);
  EXPECT_NEAR(sampleAt(picture, 3, 3, 1), 30000, 20);
  EXPECT_NEAR(sampleAt(picture, 3, 3, 2), 5000, 20);
}

}  // namespace
