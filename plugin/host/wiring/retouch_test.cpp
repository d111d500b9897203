/*
 * Checks the dust dialog against the finished picture, on a dusty scan with an infrared channel
 * that the fixture writes to a TIFF file and opens through the session. The test takes the picture
 * before and after each correction and expects the dialog's detail view to equal what the full
 * image run delivers. The crop, the turn and the 8 bits are set first, because every later
 * comparison rests on that frame.
 */
#include "host/wiring/retouch.h"

#include <QAbstractSlider>

#include "imagefiles/output/image_writer.h"
#include "mainwindow/test_window.h"
#include "pipeline/image_run.h"
#include "retouch/test_dusty_scan.h"
#include "retouch/ui/dust/dust_dialog.h"
#include "retouch/ui/dust/layer_controls.h"
#include "widgets/dialog_driver.h"

namespace {

class WiredRetouch : public MainWindowTest {
 protected:
  WiredRetouch() {
    wireRetouch(workbench);
    const DustyScan<std::uint16_t> scan(360, 300, {0, 7});
    OutputMetadata metadata;
    // The closure refers to the local scan, so the file has to be written before the constructor
    // ends.
    metadata.infrared = [&] { return scan.infraredRows(); };
    const Rows rows = rowsOfImage(scan.dusty.view(), PixelColor::rgb, 2400);
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rows, metadata, {}, at("scan.tif"), progress).isDone());
    workbench.switchImageSource([&](Session&) { return session.openPicture(at("scan.tif")).isDone(); });
    waitForPreview();
  }

  /// As the monitor shows it.
  QImage deliveredPicture() {
    const auto pixels =
        readAllRows<std::uint8_t>(*prepareImageRun(session.orderFor(workbench.frame()), progress));
    Bitmap bitmap(pixels.width(), pixels.rows(), 32);
    for (int y = 0; y < pixels.rows(); ++y) {
      // Runs over samples, not pixels: i = 7 is channel 1 of pixel 2.
      for (int i = 0; i < 3 * pixels.width(); ++i)
        bitmap.pixel(i / 3, y)[i % 3] = pixels.view().plane(y, i % 3)[i / 3];
    }
    return workbench.toScreen(bitmap);
  }

  Progress progress;
};

TEST_F(WiredRetouch, TheDustDialogShowsWhatInfraredAndSoftwareMakeOfACroppedTurnedFrame) {
  workbench.editFrame([](FrameSettings& frame) {
    frame.setUprightRect({0.01, 0.005, 0.13, 0.11});
    frame.filterMode = EblFilterMode::none;
    frame.bitDepth = 8;
    frame.quarterTurns = 1;
  });
  // Taken while removal is still off, as the reference for the dialog's original.
  const QImage dusty = deliveredPicture();
  // The first run leads to the automatic removal, where the dialog is refused; the second leads on
  // to a mode with layers.
  ASSERT_TRUE(commands.run(command::dustRemoval));
  EXPECT_FALSE(commands.run(command::dustRemovalDialog)) << "the automatic removal has no values";
  ASSERT_TRUE(commands.run(command::dustRemoval));
  waitForPreview();

  // Prepared before the command runs, since the modal dialog holds the command until it is closed.
  whenDialogOpens<DustDialog>([&](DustDialog& dialog) {
    click(dialog, DustDialog::showCorrected);
    dialog.sendCommand(DustDialog::automatic);
    EXPECT_GE(workbench.frame().defectSettings.layers[0].infraredThreshold, 14);
    const QImage byInfrared = dialog.detail().finish().cleaned;
    EXPECT_EQ(dialog.detail().finish().original, dusty);
    EXPECT_NE(byInfrared, dusty);
    EXPECT_EQ(byInfrared, deliveredPicture());

    click(dialog, DustDialog::addLayer);
    // A new layer at full detection must change the picture beyond what infrared did, and the
    // delivered picture must follow.
    item<QAbstractSlider>(dialog, dustItem::detection)->triggerAction(QAbstractSlider::SliderToMaximum);
    EXPECT_NE(dialog.detail().finish().cleaned, byInfrared);
    EXPECT_EQ(dialog.detail().finish().cleaned, deliveredPicture());
    dialog.sendCommand(okCommand);
  });
  ASSERT_TRUE(commands.run(command::dustRemovalDialog));
}

}  // namespace
