#include <QLineEdit>

#include "calibration/test_profile_error.h"
#include "calibration/test_target.h"
#include "colormanagement/profiles/profile_list.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "mainwindow/command_ids.h"
#include "platform/files/paths.h"
#include "session/test_session.h"
#include "tests/program/program_driver.h"
#include "widgets/dialog_driver.h"

namespace {

using ScannerLoop = HomeTest;

TEST_F(ScannerLoop, AScannedTargetGivesATrueProfileAndASecondOneKeepsTheFirst) {
  const TargetPicture scan = scanIt8Target(targetTurnedBy(2));
  Progress progress;
  OutputMetadata metadata;
  metadata.profile = standardProfile(StandardProfile::sRgb).readWholeProfile();
  ASSERT_TRUE(runImageWriter(EblSaveType::tiff, *rowsOfImage(scan.samples.view(), PixelColor::rgb, 90),
                             metadata, {}, at("scan.tif"), progress)
                  .isDone());
  ASSERT_TRUE(writeTextFile(joinPath(referenceFolder(), "R151101.txt"), referenceText(drawnReference())));

  const auto script = [&] {
    for (const char* offered : {"BL_R (KST).icm", "BL_R (KST) 2.icm"}) {
      act([window = waitForMainWindow()] { window->sendCommand(command::it8Calibration); });
      QWidget* chooser = waitForWindow([](QWidget& window) { return window.inherits("QFileDialog"); });
      EXPECT_EQ(look([&] { return chooser->findChild<QLineEdit*>()->text(); }), offered);
      const QPointer<QWidget> result =
          windowOpenedBy([=] { QTest::keyClick(chooser->findChild<QLineEdit*>(), Qt::Key_Return); });
      act([result] { QTest::keyClick(result, Qt::Key_Return); });
    }
  };
  runProgram(script, at("scan.tif"));
  for (const char* name : {"BL_R (KST).icm", "BL_R (KST) 2.icm"})
    EXPECT_LT(meanDeltaE(CblIcmProfile(getColorDirectory() + name), drawnReference(), TargetKind::it8,
                         scannerAnswer),
              1)
        << name;
}

}  // namespace
