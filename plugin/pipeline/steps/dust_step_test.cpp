/*
 * Runs whole orders on a synthetic scan whose clean picture and infrared channel are known, and
 * compares the results with them. `orderForScan` writes the dusty picture and its channel into a
 * file and opens it again, so the channel takes the way through a real file. The tests then change
 * the frame, the records or the file and run the order, either into memory or, where a failure or
 * a cancel matters, through `deliverToFile`. The constant `scan_` is the measure for all of them.
 */
#include <filesystem>

#include "pipeline/deliver_to_file.h"
#include "pipeline/detail_road.h"
#include "pipeline/source/infrared_channel.h"
#include "pipeline/test_orders.h"
#include "retouch/defect_layers.h"
#include "retouch/test_dusty_scan.h"

namespace {

class DustStep : public RoadTest {
 protected:
  static constexpr int width = 300, height = 260;

  /// A file with the infrared channel behind its picture.
  RunOrder orderForScan(DefectRemovalMode mode, const ScanMode& scanMode = {}) {
    RunOrder order = orderFor(scan_.dusty);
    OutputMetadata metadata;
    metadata.infrared = [this] { return scan_.infraredRows(); };
    const Rows rows = rowsOfImage(scan_.dusty.view(), PixelColor::rgb, 2400);
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rows, metadata, {}, at("scan.tif"), progress_).isDone());
    order.image = openSourceImage(at("scan.tif"), order.settings, scanMode);
    // The defaults depend on the device of the opened image, so they follow it. Depth and mode
    // come last so that they hold whatever the defaults have put there.
    setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
    order.frame.bitDepth = 16;
    order.frame.defectRemovalMode = mode;
    return order;
  }

  const DustyScan<std::uint16_t> scan_{width, height, {0, 7}};
};

TEST_F(DustStep, TheInfraredChannelOfTheFileCleansThePicture) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredAutomatic);
  order.image.info.scan.infraredPosition -= 700;  // A caption has been written before the channel since.
  const double planted = scan_.errorOf(scan_.dusty, scan_.bounds());
  const auto cleaned = run<std::uint16_t>(order);
  EXPECT_LT(scan_.errorOf(cleaned, scan_.bounds()), planted / 8);
  EXPECT_LT(scan_.harmedShare(cleaned), 0.01);
}

TEST_F(DustStep, ANegativeIsCleanedInEightBits) {
  RunOrder order = orderForScan(DefectRemovalMode::off, {.transparency = true, .negative = true});
  order.frame.bitDepth = 8;
  order.frame.filmConversionFlag = 1;  // so that the dusty and the clean picture are converted alike
  const auto dusty = run<std::uint8_t>(order);
  order.frame.defectRemovalMode = DefectRemovalMode::infraredLayers;
  const auto cleaned = run<std::uint8_t>(order);
  // The same frame on the clean picture, without removal, gives the target. The stamp is read anew
  // because the path now names another file.
  RunOrder ideal = order;
  ideal.image.path = orderFor(scan_.clean, "clean.tif").image.path;
  ideal.image.stamp = readFileStamp(ideal.image.path);
  ideal.frame.defectRemovalMode = DefectRemovalMode::off;
  // Serves only as a ruler: its `clean` is replaced by the converted clean picture, so `errorOf`
  // measures positives against a positive.
  DustyScan<std::uint8_t> positive(width, height, {});
  positive.clean = run<std::uint8_t>(ideal);
  EXPECT_LT(positive.errorOf(cleaned, scan_.bounds()), positive.errorOf(dusty, scan_.bounds()) / 5);
}

TEST_F(DustStep, ALayerWorksInItsMaskOrNotAtAll) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredLayers);
  // No record exists for this mask yet, so the layer must leave the picture exactly as it was.
  order.frame.defectSettings.layers[0].maskName[0] = 'm';
  EXPECT_TRUE(run<std::uint16_t>(order) == scan_.dusty);

  // The mask covers 15 of 30 units across and the full height, which on 300 by 260 pixels is the
  // left 150 columns.
  order.records.masks["m"] = {{0, 0, 30, 26}, Rect{0, 0, 15, 26}};
  const auto cleaned = run<std::uint16_t>(order);
  const Rect left{0, 0, width / 2, height}, right{width / 2, 0, width, height};
  EXPECT_LT(scan_.errorOf(cleaned, left), scan_.errorOf(scan_.dusty, left) / 4);
  EXPECT_EQ(scan_.errorOf(cleaned, right), scan_.errorOf(scan_.dusty, right));
}

TEST_F(DustStep, APictureOfAnotherSizeIsMadeOfTheCleanOne) {
  RunOrder order = orderForScan(DefectRemovalMode::layers);
  order.frame.defectSettings.layers[0] = initDefectRemovalSettings(1, false);
  order.frame.defectSettings.layers[0].defectSize = 6;
  for (const int percent : {25, 200}) {
    // The pass before left its own percentage here, and the reference needs the cleaned picture in
    // the size of the file. That is then reduced to 75 by 65 pixels at 25 percent, or enlarged to
    // 600 by 520 at 200.
    order.frame.scaleX = order.frame.scaleY = 100;
    const PixelSize size{width * percent / 100, height * percent / 100};
    const auto scaled =
        readAllRows<std::uint16_t>(*resampleRows(prepareImageRun(order, progress_), size, true, true));
    order.frame.scaleX = order.frame.scaleY = float(percent);
    EXPECT_TRUE(run<std::uint16_t>(order) == scaled) << percent;
  }
}

TEST_F(DustStep, ADetailOfASmallPictureIsCleanedOnceForAllSharpening) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredAutomatic);
  order.frame.scaleX = order.frame.scaleY = 25;
  order.frame.filterMode = EblFilterMode::unsharpMask;
  order.frame.usmStrength = 300;
  const auto sharpened = run<std::uint16_t>(order);

  const DetailRoad road(order);
  FrameSettings detail = order.frame;
  detail.filterMode = EblFilterMode::none;
  // The first detail is made without sharpening, so it must differ, and it leaves the cleaned
  // pixels in `road`.
  EXPECT_FALSE(readAllRows<std::uint16_t>(*road(detail, progress_)) == sharpened);
  // With the file gone, the second detail can only come from what `road` has kept.
  std::filesystem::remove(order.image.path);
  EXPECT_TRUE(readAllRows<std::uint16_t>(*road(order.frame, progress_)) == sharpened);
}

TEST_F(DustStep, ADamagedChannelGivesAMessageAndNoFile) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredAutomatic);
  RunOrder without = orderFor(scan_.dusty);
  without.frame.defectRemovalMode = DefectRemovalMode::infraredAutomatic;
  const auto expectFailure = [&](const RunOrder& failing) {
    const Outcome outcome = deliverToFile(failing, {at("out.tif"), EblSaveType::tiff}, progress_);
    EXPECT_NE(outcome.reason.find("Infrarotkanal"), std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(at("out.tif")));
  };
  expectFailure(without);
  std::filesystem::resize_file(order.image.path, std::filesystem::file_size(order.image.path) - 1);
  // With the new stamp in the order, the failure comes from the missing last byte and not from a
  // stamp that no longer matches.
  order.image.stamp = readFileStamp(order.image.path);
  expectFailure(order);
}

TEST_F(DustStep, ACancelOrAFullDiskInAnyPhaseLeavesNoFile) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredLayers);
  order.frame.setUprightRect({0, 0, 0.025, 0.025});
  addDefectLayer(order.frame.defectSettings);
  order.frame.cloneStrokesActive = 1;
  order.records.cloneStrokes[order.frame.cloneRecordId] = {
      .frame = order.frame.scanRect(), .strokes = {{10, 10, {}, false, {{{2, 2}, {15, 15}}}}}};
  const auto files = [&] { return std::distance(std::filesystem::directory_iterator(folder_.path()), {}); };
  const auto filesBefore = files();

  int reports = 0;
  // `reports` counts from 1, so a `troubleAt` of 0 lets the run go through undisturbed. `full`
  // lives until this call returns, so the trouble lasts for the rest of the run.
  const auto deliver = [&](int troubleAt, bool isCancelled) {
    reports = 0;
    std::optional<FullDisk> full;
    Progress progress([&](const ProgressState&) {
      if (++reports == troubleAt) isCancelled ? progress.cancel() : void(full.emplace(1000));
    });
    return deliverToFile(order, {at("out.tif"), EblSaveType::tiff}, progress);
  };
  ASSERT_TRUE(deliver(0, false).isDone());
  std::filesystem::remove(at("out.tif"));
  // The undisturbed run tells how many reports there are; with 15 the loop begins at 13. Its start
  // is taken once, before `deliver` sets the count back to zero.
  ASSERT_GE(reports, 15);
  // The last reports come when the file is written.
  for (int report = reports - 2; report > 0; --report) {
    EXPECT_TRUE(deliver(report, true).isCancelled()) << report;
    EXPECT_NE(deliver(report, false).reason, "") << report;
    ASSERT_EQ(files(), filesBefore) << report;
  }
}

TEST_F(DustStep, AFrameThatKeepsTheChannelCarriesItAlongTurned) {
  RunOrder order = orderForScan(DefectRemovalMode::infraredAutomatic);
  order.frame.keepInfrared = 1;
  order.frame.quarterTurns = 1;
  ASSERT_TRUE(deliverToFile(order, {at("kept.tif"), EblSaveType::tiff}, progress_).isDone());

  order.image = openSourceImage(at("kept.tif"), order.settings);
  setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
  order.frame.bitDepth = 16;
  // One quarter turn went into the kept file and three more complete the circle, so picture and
  // channel must match the scan sample by sample.
  order.frame.quarterTurns = 3;
  EXPECT_TRUE(run<std::uint16_t>(order) == scan_.dusty);
  EXPECT_TRUE(readAllRows<std::uint16_t>(*prepareInfraredRun(order, progress_)) == scan_.infrared);
}

}  // namespace
