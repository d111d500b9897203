#include "calibration/calibration_run.h"
#include "calibration/test_target.h"
#include "colormanagement/profiles/profile_writer.h"
#include "host/wiring/frame_finder.h"
#include "host/wiring/printer_profiling.h"
#include "mainwindow/test_window.h"
#include "pipeline/source/profile_input.h"
#include "platform/files/files.h"
#include "qtdialogs/profiling/profiling_patches.h"
#include "tests/profiling/test_scan.h"

namespace {

class TargetFrame : public MainWindowTest {
 protected:
  double meanError(const std::vector<Vector3>& lab) const {
    double sum = 0;
    for (std::size_t i = 0; i < patches.size(); ++i) {
      const Vector3 sent = 255 * patches[i];
      sum += colorDistance(lab[i], SimulatedScan::printedLab({int(sent[0]), int(sent[1]), int(sent[2])}));
    }
    return sum / double(patches.size());
  }

  const std::vector<Vector3> patches = makeProfilingPatches();
};

TEST_F(TargetFrame, IsFoundAmongTextsUnderAnyLidAndMeasuredWithoutCorrections) {
  const auto target = paintedTarget();
  const SimulatedScan scans[] = {{target, 75, 3},
                                 {target, 75, 0, {0, 0, 0}},
                                 {target, 75, 178},
                                 {target, 75, -96, {170, 170, 170}, {400, 290}}};
  for (const SimulatedScan& scan : scans) {
    const double degrees = scan.degreesAskew;
    SCOPED_TRACE(degrees);
    const std::string path = at(std::to_string(int(degrees)) + ".tif");
    ASSERT_TRUE(scan.write(path).isDone());
    ASSERT_TRUE(workbench.openPicture(path));
    if (degrees > 90) workbench.changeOrientation({.flipX = 1, .quarterTurns = 1});
    waitForPreview();
    findTargetFrame(workbench);

    FrameSettings frame = workbench.frame();
    frame.toneBlocks[0].brightness = 40;
    Progress progress;
    const auto lab =
        measureTargetInFrame(session.orderFor(frame), layOutPatches(int(patches.size())), progress);
    ASSERT_TRUE(lab);
    EXPECT_LT(meanError(*lab), 0.5);
  }
}

TEST_F(TargetFrame, IsMeasuredWithTheScannersNewestCalibration) {
  const auto linear = [](const Vector3& xyz) {
    Vector3 answer = scannerAnswer(100 * xyz);
    for (double& part : answer) part = std::pow(part, 2.2);
    return answer;
  };
  const Quad place = targetTurnedBy(2);
  const It8ReferenceData reference = drawnReference();
  const TargetPicture scan =
      scanTarget(place, [&](DoublePoint point) { return linear(0.01 * it8SheetColor(reference, point)); });
  Progress progress;
  ASSERT_TRUE(runImageWriter(EblSaveType::tiff, *rowsOfImage(scan.samples.view(), PixelColor::rgb, 90), {},
                             {}, at("it8.tif"), progress)
                  .isDone());
  session.editPreferences(
      [](PreferencesRecord& preferences) { preferences.CMS_Input_to_Internal = InputMatching::none; });
  ASSERT_TRUE(workbench.openPicture(at("it8.tif")));
  waitForPreview();
  RunOrder order = session.orderFor(workbench.frame());
  order.image.profile = standardProfile(StandardProfile::sRgb);
  const auto fitted =
      runIt8Calibration(readProfileInput(order, {0, 0, 8, 7}, progress), place, reference, {});
  ASSERT_TRUE(fitted);
  ASSERT_TRUE(writeFile(at("scanner.icc"), createProfileFromMeasurements(fitted->grid, fitted->options)));

  ASSERT_TRUE(writeFile(at("former.icc"), createProfileFromMeasurements(fitted->grid, {})));

  ASSERT_TRUE((SimulatedScan{.sheet = paintedTarget(), .resolution = 75, .scanner = linear}
                   .write(at("chart.tif"))
                   .isDone()));
  for (const std::string name : {"former.icc", "scanner.icc"}) {
    session.editPreferences([&](PreferencesRecord& preferences) {
      preferences.CMS_Input_to_Internal = InputMatching::profile;
      preferences.CMS_Profile_Scan_R = at(name);
    });
    ASSERT_TRUE(workbench.openPicture(at("chart.tif")));
    waitForPreview();
    findTargetFrame(workbench);
    ASSERT_TRUE(workbench.openPicture(at("it8.tif")));
  }
  ASSERT_TRUE(workbench.openPicture(at("chart.tif")));
  waitForPreview();
  const auto lab =
      measureTargetInFrame(session.orderFor(workbench.frame()), layOutPatches(int(patches.size())), progress);
  ASSERT_TRUE(lab);
  EXPECT_LT(meanError(*lab), 1);
}

}  // namespace
