#include "widgets/picture/picture_view.h"

#include <gmock/gmock.h>

#include <QTest>

#include "imaging/geometry/test_orientation.h"
#include "widgets/dialog.h"
#include "widgets/input/modal_scope.h"

using testing::ElementsAre;

namespace {

/// Red at the top left, on black.
QImage markedPicture(QSize size) {
  QImage picture(size, QImage::Format_RGB32);
  picture.fill(Qt::black);
  for (int y = 0; y < size.height() / 2; ++y) {
    for (int x = 0; x < size.width() / 2; ++x) picture.setPixel(x, y, qRgb(255, 0, 0));
  }
  return picture;
}

struct RecordingTool : PictureTool {
  void press(const PicturePointer& pointer) override {
    calls.push_back("press");
    last = pointer;
  }
  void release(const PicturePointer&) override { calls.push_back("release"); }
  bool cancel() override {
    calls.push_back("cancel");
    return true;
  }
  std::vector<std::string> calls;
  PicturePointer last;
};

struct View : testing::Test {
  View() {
    view.resize(200, 200);
    view.setPicture(markedPicture({800, 400}));
    view.show();
  }
  RecordingTool tool;
  PictureView view;
};

TEST_F(View, ShowsEveryOrientationShrunkAndEnlarged) {
  for (QSize size : {QSize(800, 400), QSize(80, 40)}) {
    for (int bits = 0; bits < 8; ++bits) {
      OrientationEntry steps{.mirrorX = bool(bits & 1), .mirrorY = bool(bits & 2), .turn = bool(bits & 4)};
      view.setPicture(markedPicture(size), steps);
      Point red =
          orientPoint({size.width() / 4, size.height() / 4}, {0, 0, size.width(), size.height()}, steps);
      EXPECT_EQ(view.grab().toImage().pixel(view.pictureToView().map(QPoint(red.x, red.y))), qRgb(255, 0, 0))
          << bits;
    }
  }
}

TEST_F(View, ZoomKeepsItsFixedPlaceAndThePictureInView) {
  view.setZoom(1, QPointF(300, 200));
  EXPECT_EQ(view.pictureToView().map(QPointF(300, 200)), QPointF(75, 100));
  view.centreOn({5000, -10});
  EXPECT_EQ(view.pictureToView().map(QPointF(600, 0)), QPointF(0, 0));
}

TEST_F(View, EscapeEndsADragAlsoUnderADialog) {
  view.setTool(&tool);
  CblDialog dialog(nullptr, "", label("a"));
  dialog.show();
  ModalScope scope(&dialog);
  QTest::mouseClick(&view, Qt::LeftButton);
  EXPECT_TRUE(tool.calls.empty());

  keepOpenUnderDialogs(view, true);
  QTest::mousePress(&view, Qt::LeftButton, Qt::ControlModifier | Qt::ShiftModifier, {50, 100});
  QTest::keyClick(&dialog, Qt::Key_Escape);
  QTest::mouseRelease(&view, Qt::LeftButton);
  EXPECT_TRUE(dialog.isVisible());
  EXPECT_EQ(tool.last.position, QPointF(200, 200));
  EXPECT_EQ(tool.last.modifiers, Qt::AltModifier);

  ModalScope work;
  QTest::mouseClick(&view, Qt::LeftButton);
  EXPECT_THAT(tool.calls, ElementsAre("press", "cancel"));
}

}  // namespace
