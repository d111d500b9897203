#include "host/wiring/frame_finder.h"

#include <QMenu>

#include "imagefiles/output/image_writer.h"
#include "mainwindow/test_window.h"
#include "widgets/dialog_driver.h"

namespace {

class WiredFrameFinder : public MainWindowTest {
 protected:
  /// Two dark prints on a white lid of 4.8 by 3.2 inches; the second is the larger.
  WiredFrameFinder() {
    const Rows rows = makeRows({480, 320, PixelColor::rgb, 8, 100, 100}, [](auto band, int top) {
      for (int y = 0; y < band.rows; ++y) {
        for (int i = 0; i < 3 * 480; ++i) {
          const Point place{i % 480, top + y};
          const bool isPrint =
              pointInRect({20, 40, 120, 140}, place) || pointInRect({200, 40, 440, 240}, place);
          band.row(y)[i] = isPrint ? 60 : 250;
        }
      }
    });
    Progress progress;
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rows, {}, {}, at("prints.tif"), progress).isDone());
    workbench.switchImageSource([&](Session&) { return session.openPicture(at("prints.tif")).isDone(); });
    workbench.editPreferences(
        [](PreferencesRecord& preferences) { preferences.Internal_findFrameInset = 10; });
    waitForPreview();
    wireFrameFinder(workbench);
  }

  /// The first entry of the menu stands for pictures of any size.
  void findAllFrames() {
    whenDialogOpens<QMenu>([](QMenu& menu) {
      for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return}) QTest::keyClick(&menu, key);
    });
    ASSERT_TRUE(commands.run(command::findFrames));
  }
};

TEST_F(WiredFrameFinder, EveryPictureIsFramedWithoutTheLevelsAndTheTurnOfTheBed) {
  workbench.editFrame([](FrameSettings& bed) { bed.toneBlocks[1].shadow = 50, bed.quarterTurns = 1; });
  findAllFrames();
  ASSERT_EQ(workbench.frames().size(), 2U);
  EXPECT_NEAR(workbench.frame().scanWidth, 0.8, 0.02);
  EXPECT_EQ(workbench.frame().toneBlocks[1].shadow, 0);
  EXPECT_EQ(workbench.frame().quarterTurns, 0);
}

TEST_F(WiredFrameFinder, AClonedFrameGivesWayOnlyWhenTheUserAgrees) {
  workbench.editFrame([](FrameSettings& bed) { bed.cloneStrokesActive = 1, bed.cloneRecordId = 130; });
  for (const char* answer : {"Nein", "Ja"}) {
    const FrameList before = workbench.frames();
    whenItemAppears(alertAnswer, [=](CblDialog& question) { clickText(question, answer); });
    findAllFrames();
    EXPECT_EQ(workbench.frames() == before, answer == std::string("Nein"));
  }
}

TEST_F(WiredFrameFinder, ATargetIsTheLargestAreaWithoutTheInset) {
  findTargetFrame(workbench);
  ASSERT_EQ(workbench.frames().size(), 1U);
  EXPECT_NEAR(workbench.frame().scanWidth, 2.4, 0.02);
}

}  // namespace
