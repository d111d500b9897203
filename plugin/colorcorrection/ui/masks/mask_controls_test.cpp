#include "colorcorrection/ui/masks/mask_controls.h"

#include <QAbstractButton>
#include <QPainter>

#include "colorcorrection/ui/masks/mask_outline.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

namespace {

constexpr MaskItems items;

struct MaskDialog : CblDialog {
  explicit MaskDialog(Workbench& bench) : CblDialog(nullptr, "Masken", column({maskRow()})) {
    masks = new MaskControls(*this, bench,
                             {.name = [this] { return name; },
                              .setName = [this](const std::string& chosen) { name = chosen; },
                              .noteUndo = [] {},
                              .usedNames = [this] { return usedNames; }});
    show();
  }
  void onCommand(int id) override { masks->onCommand(id); }
  Region region() const { return masks->currentMask().value().region; }

  std::string name;
  std::vector<std::string> usedNames;
  MaskControls* masks;
};

std::vector<QPointF> around(const Rect& rect) {
  return {QPointF(rect.left, rect.top), QPointF(rect.right, rect.top), QPointF(rect.right, rect.bottom),
          QPointF(rect.left, rect.bottom)};
}

void acceptName() {
  whenDialogOpens([](CblDialog& dialog) { dialog.sendCommand(okCommand); });
}

TEST(MaskControls, ALassoMakesAMaskThatLaterShapesChangeUntilEscape) {
  TestWorkbench bench;
  MaskDialog dialog(bench);
  // Just past its middle, the button still takes the tool and offers no others.
  auto* button = item<QWidget>(dialog, items.toolButton);
  QTest::mouseClick(button, Qt::LeftButton, {}, button->rect().center() + QPoint(2, 2));
  acceptName();
  bench.dragOnPreview(around({10, 10, 110, 60}));
  EXPECT_EQ(dialog.name, "Maske_1");
  EXPECT_EQ(getDlgItemText(dialog, items.combo), "Maske_1");

  bench.dragOnPreview(around({100, 10, 500, 60}));
  bench.dragOnPreview(around({0, 0, 50, 100}), Qt::AltModifier);
  bench.dragOnPreview({{7, 7}});
  EXPECT_EQ(dialog.region(), Region({50, 10, 400, 60}));

  QTest::keyClick(&dialog, Qt::Key_Escape);
  EXPECT_TRUE(bench.tools.empty());
  EXPECT_TRUE(dialog.isVisible());

  dialog.masks->takeTool(MaskAction::move);
  bench.dragOnPreview({{100, 20}, {0, 50}});
  EXPECT_EQ(dialog.region(), Region({0, 40, 350, 90}));
  EXPECT_TRUE(bench.tools.empty());
}

TEST(MaskControls, APolygonClosesAtItsFirstCornerAndSubtractsFromTheWholePicture) {
  TestWorkbench bench;
  bench.options.Internal_Mask_Mode = std::uint8_t(MaskShape::polygon);
  MaskDialog dialog(bench);
  click(dialog, items.subtractButton);
  for (const QPointF corner : around({10, 10, 110, 60})) bench.dragOnPreview({corner});
  EXPECT_EQ(dialog.name, "");
  acceptName();
  bench.dragOnPreview({{11, 12}});
  EXPECT_EQ(dialog.region(), Region({0, 0, 400, 300}) - Region({10, 10, 110, 60}));
}

TEST(MaskControls, AMaskThatAnotherFrameUsesChangesOnlyWithLeave) {
  TestWorkbench bench;
  const StoredMask shared{{0, 0, 400, 300}, Region({0, 0, 100, 300})};
  saveStoredMask(bench.appStore(), correctionMaskType, "Himmel", shared);
  MaskDialog dialog(bench);
  dialog.usedNames = {"Himmel"};
  dialog.name = "Himmel";
  const auto invert = [&](const char* answer) {
    dialog.masks->showMask();
    whenDialogOpens([&](CblDialog& question) {
      if (std::string(answer) == "Ja") acceptName();
      clickText(question, answer);
    });
    comboSetSelection(dialog, items.combo, 3);
    dialog.sendCommand(items.combo);
  };
  const auto stored = [&] { return readStoredMask(bench.appStore(), correctionMaskType, "Himmel"); };
  invert("Abbrechen");
  EXPECT_EQ(stored(), shared);
  invert("Ja");
  EXPECT_EQ(dialog.name, "Maske_2");
  EXPECT_EQ(dialog.region(), Region({100, 0, 400, 300}));
  EXPECT_EQ(stored(), shared);

  dialog.name = "Himmel";
  invert("Nein");
  EXPECT_EQ(dialog.region(), Region({100, 0, 400, 300}));
}

TEST(MaskControls, AMaskIsThePicturesOwnAndOfferedToOthers) {
  TestWorkbench bench;
  const StoredMask sky{{0, 0, 400, 300}, Region({0, 0, 400, 100})}, other{{0, 0, 400, 300}, Region()};
  const auto offered = [&] { return readStoredMask(bench.appStore(), correctionMaskType, "Himmel"); };
  saveStoredMask(bench.appStore(), correctionMaskType, "Himmel", sky);
  MaskDialog dialog(bench);
  const auto choose = [&](int entry) {
    comboSetSelection(dialog, items.combo, entry);
    dialog.sendCommand(items.combo);
  };
  constexpr int invert = 3, firstMask = 7;
  choose(firstMask);
  EXPECT_EQ(dialog.name, "Himmel");
  choose(invert);
  EXPECT_EQ(offered()->region, Region({0, 100, 400, 300}));

  saveStoredMask(bench.appStore(), correctionMaskType, "Himmel", other);
  choose(invert);
  EXPECT_EQ(dialog.region(), sky.region);
  EXPECT_EQ(offered(), other) << "it was drawn for another picture";
}

TEST(MaskControls, YearsOfMasksLeaveRoomForAllElseThatIsStored) {
  TestWorkbench bench;
  const StoredMask sky{{0, 0, 400, 300}, Region({0, 0, 400, 100})};
  TaggedRecordFile::Changes changes(bench.appStore());
  for (int day = 1; day <= 500; ++day)
    saveStoredMask(bench.appStore(), correctionMaskType, "Tag " + std::to_string(day), sky);
  MaskDialog dialog(bench);
  click(dialog, items.toolButton);
  acceptName();
  bench.dragOnPreview(around({10, 10, 110, 60}));
  EXPECT_EQ(dialog.region(), Region({10, 10, 110, 60}));
  EXPECT_EQ(bench.appStore().recordIds(correctionMaskType).size(), 500U);
}

TEST(MaskControls, AMaskThatCannotBeStoredIsReportedAndNotNamed) {
  TestWorkbench bench;
  MaskDialog dialog(bench);
  bench.deviceStore().close();
  click(dialog, items.toolButton);
  bool wasTold = false;
  whenDialogOpens([&](CblDialog& name) {
    whenDialogOpens([&](CblDialog& alert) {
      wasTold = true;
      alert.sendCommand(okCommand);
    });
    name.sendCommand(okCommand);
  });
  bench.dragOnPreview(around({10, 10, 110, 60}));
  EXPECT_TRUE(wasTold);
  EXPECT_EQ(dialog.name, "");
}

TEST(MaskTool, ShowsAGestureTheSameWhetherItWasPaintedAfterEachMoveOrOnlyAtItsEnd) {
  for (const MaskShape shape : {MaskShape::lasso, MaskShape::brush}) {
    const auto screenAfter = [shape](bool paintsEachMove) {
      MaskTool tool({.placement =
                         [] {
                           return MaskPlacement{{0, 0, 100, 100}};
                         },
                     .current = {},
                     .changed = {}});
      tool.choose(shape, MaskAction::replace);
      QImage screen(150, 150, QImage::Format_RGB32);
      const auto paint = [&] {
        screen.fill(Qt::red);
        QPainter painter(&screen);
        painter.scale(1.5, 1.5);
        tool.paint(painter, 1);
      };
      tool.press({{10, 50}, 1, Qt::LeftButton, {}});
      for (const QPointF place : {QPointF(90, 50), QPointF(50, 10), QPointF(50, 47), QPointF(50, 90)}) {
        if (paintsEachMove) paint();
        tool.drag({place, 1, Qt::LeftButton, {}});
      }
      paint();
      return screen;
    };
    const QImage screen = screenAfter(true), atOnce = screenAfter(false);
    // The smooth edge of a line is rounded differently where it is clipped.
    for (qsizetype i = 0; i < screen.sizeInBytes(); ++i)
      ASSERT_NEAR(screen.bits()[i], atOnce.bits()[i], 8) << i;
    EXPECT_NE(screen.pixelColor(40, shape == MaskShape::lasso ? 75 : 69), Qt::red);
  }
}

TEST(MaskOutline, StaysOnePixelWideWhenThePictureIsEnlarged) {
  QImage screen(100, 100, QImage::Format_RGB32);
  screen.fill(Qt::red);
  QPainter painter(&screen);
  painter.scale(4, 4);
  drawMaskOutline(painter, {{0, 0, 50, 50}, Region({10, 10, 30, 30})}, {{0, 0, 25, 25}});
  for (int x = 0; x < 100; ++x) EXPECT_EQ(screen.pixelColor(x, 40) != Qt::red, x == 20 || x == 59) << x;
}

}  // namespace
