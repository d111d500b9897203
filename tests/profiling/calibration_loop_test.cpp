#include <QLineEdit>

#include "calibration/test_profile_error.h"
#include "calibration/test_target.h"
#include "cameraraw/test_dng.h"
#include "colormanagement/profiles/profile_list.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "imaging/numbers/vector3.h"
#include "mainwindow/command_ids.h"
#include "platform/files/paths.h"
#include "session/test_session.h"
#include "tests/program/program_driver.h"
#include "widgets/dialog_driver.h"

namespace {

class CalibrationLoop : public HomeTest {
 protected:
  CalibrationLoop() {
    EXPECT_TRUE(writeTextFile(joinPath(referenceFolder(), "R151101.txt"), referenceText(drawnReference())));
  }

  /// Saves the profile under the name that is offered.
  static void calibrate(const std::string& offered) {
    act([window = waitForMainWindow()] { window->sendCommand(command::it8Calibration); });
    QWidget* chooser = waitForWindow([](QWidget& window) { return window.inherits("QFileDialog"); });
    EXPECT_EQ(look([&] { return chooser->findChild<QLineEdit*>()->text().toStdString(); }), offered);
    const QPointer<QWidget> result =
        windowOpenedBy([=] { QTest::keyClick(chooser->findChild<QLineEdit*>(), Qt::Key_Return); });
    act([result] { QTest::keyClick(result, Qt::Key_Return); });
  }

  static double errorOf(const std::string& profile,
                        const std::function<Vector3(const Vector3& xyz)>& answer) {
    return meanDeltaE(CblIcmProfile(getColorDirectory() + profile), drawnReference(), TargetKind::it8,
                      answer);
  }
};

TEST_F(CalibrationLoop, AScannedTargetGivesATrueProfileAndASecondOneKeepsTheFirst) {
  const TargetPicture scan = scanIt8Target(targetTurnedBy(2));
  Progress progress;
  OutputMetadata metadata;
  metadata.profile = standardProfile(StandardProfile::sRgb).readWholeProfile();
  ASSERT_TRUE(runImageWriter(EblSaveType::tiff, *rowsOfImage(scan.samples.view(), PixelColor::rgb, 90),
                             metadata, {}, at("scan.tif"), progress)
                  .isDone());
  const std::string names[] = {"BL_R (KST).icm", "BL_R (KST) 2.icm"};
  runProgram([&] { std::ranges::for_each(names, calibrate); }, at("scan.tif"));
  for (const std::string& name : names) EXPECT_LT(errorOf(name, scannerAnswer), 1) << name;
}

TEST_F(CalibrationLoop, APhotographedTargetGivesAProfileOfTheSensorsColours) {
  const TestCamera camera{.width = 720, .height = 630};
  const Matrix3 fromXyz =
      *invertMatrix3(readProfilePrimaries(standardProfile(StandardProfile::sRgb))->toXyz());
  const auto lit = [&](const Vector3& xyz) { return 0.007 * multiplyMatrix3Vector(fromXyz, xyz); };
  const Quad target = targetTurnedBy(2);
  const auto toTarget = affineFromTriangles({target[0], target[1], target[3]}, {{{0, 0}, {1, 0}, {0, 1}}});
  const It8ReferenceData reference = drawnReference();
  const std::string path = camera.photograph(at("target.dng"), [&](int x, int y) {
    return lit(it8SheetColor(reference, applyAffine2(*toTarget, {(x + 0.5) / 90, (y + 0.5) / 90})));
  });
  runProgram([] { calibrate("TestwerkEins.icc"); }, path);
  const auto balanced = [&](const Vector3& xyz) {
    Vector3 answer = camera.see(lit(xyz));
    for (std::size_t i = 0; i < 3; ++i)
      answer[i] = std::pow(std::max(answer[i] / camera.neutral[i], 0.0), 1 / 2.2);
    return answer;
  };
  EXPECT_LT(errorOf("TestwerkEins.icc", balanced), 1.5);
}

}  // namespace
