/*
 * Works the dialog for selective correction as a user would, with clicks, keys and drags on the
 * wheel and the preview, and then checks the frame, the stored masks and the texts shown. The
 * fixture opens one dialog on a test workbench for each test. Its two links note the frame they
 * were asked about and count the measurements. Prompts and menus are answered by functions that
 * must be given to whenDialogOpens() before the step that opens them.
 */
#include "colorcorrection/ui/selective/selective_dialog.h"

#include <QComboBox>
#include <QListWidget>
#include <QMenu>
#include <QTabBar>

#include "colorcorrection/color_layers.h"
#include "colorcorrection/sector_presets.h"
#include "colorcorrection/ui/selective/sector_wheel.h"
#include "platform/record_text.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

namespace {

using Selective = SelectiveCorrectionDialog;
enum Channel { red, green, blue, cyan, magenta, yellow };

class SelectiveDialog : public testing::Test {
 protected:
  SelectiveDialog() {
    // The dialog member already exists here, so the option is set between its construction and
    // show().
    bench.options.Internal_Show_CM6ETs = true;
    dialog.show();
  }

  SelectiveLinks links() {
    return {.colorAt =
                [this](const FrameSettings& frame, Point position) {
                  askedFrame = frame;
                  return bench.readColor(position)->before;
                },
            .measureSixSectorValues =
                [this](const FrameSettings&) {
                  ++measurements;
                  return std::array{10, 20, 30, 80, 90, 100};
                }};
  }
  SectorGrid grid() const { return gridOfLayer(currentLayer(bench.frame().colorLayers)); }
  // The height is a share counted from the top, so 0.2 lies in the upper part of the bar and 0.8
  // in the lower.
  void clickBar(int id, double height) {
    auto* bar = item<QWidget>(dialog, id);
    QTest::mouseClick(bar, Qt::LeftButton, {}, {bar->width() / 2, int(bar->height() * height)});
  }
  void dragWheel(const std::vector<QPointF>& points, Qt::KeyboardModifiers modifiers = {}) {
    QTest::mousePress(&wheel, Qt::LeftButton, modifiers, points.front().toPoint());
    for (const QPointF point : points) {
      QMouseEvent move(QEvent::MouseMove, point, point, Qt::NoButton, Qt::LeftButton, modifiers);
      QApplication::sendEvent(&wheel, &move);
    }
    QTest::mouseRelease(&wheel, Qt::LeftButton, modifiers, points.back().toPoint());
  }
  void drawMask() {
    click(dialog, MaskItems().toolButton);
    whenDialogOpens([](CblDialog& prompt) { prompt.sendCommand(okCommand); });
    bench.dragOnPreview({{10, 10}, {110, 10}, {110, 60}, {10, 60}});
    // Escape ends the drawing but leaves the dialog open; it takes another one to ask for closing.
    QTest::keyClick(&dialog, Qt::Key_Escape);
  }
  Region maskRegion() {
    return readStoredMask(bench.appStore(), correctionMaskType, "Maske_1").value().region;
  }

  // The order of the members counts: dialog is built from bench, view and links(), whose functions
  // use askedFrame and measurements, and wheel refers to a part of dialog.
  TestWorkbench bench;
  SelectiveView view;
  FrameSettings askedFrame;
  int measurements = 0;
  Selective dialog{bench, view, links()};
  SectorWheel& wheel = *item<SectorWheel>(dialog, SectorPage::wheel);
};

TEST_F(SelectiveDialog, ClicksOnThePictureChooseTheSectorsThatBarsAndResetChange) {
  click(dialog, Selective::addButton);
  click(dialog, Selective::twelveSectors);
  // The left colour has the hue 60 * (130 - 10) / (250 - 10) = 30 degrees, the right one 240. With
  // twelve sectors of 30 degrees these are sectors 1 and 8.
  bench.drawPicture([](int x, int) { return x < 200 ? RgbColor{250, 130, 10} : RgbColor{20, 20, 200}; });
  bench.dragOnPreview({{10, 10}});
  bench.dragOnPreview({{300, 10}}, Qt::ShiftModifier);
  // The second layer is current, so the colour is asked for with only the first one switched on.
  EXPECT_EQ(askedFrame.colorLayers.layers[0].enabled, 1);
  EXPECT_EQ(askedFrame.colorLayers.layers[1].enabled, 0);

  clickBar(SectorPage::lightnessBar, 0.8);
  EXPECT_EQ(grid().values[1], (SectorValues{1, 0, 0, 1, 0, 0}));
  EXPECT_EQ(grid().values[8], (SectorValues{0, 0, 1, 0, 0, 1}));
  // A column has six fields, and the one with index 2 belongs to sector 8 here. Fields of zeros
  // stay blank.
  constexpr int thirdColumn = SectorPage::firstField + 2 * 6;
  EXPECT_EQ(getDlgItemText(dialog, thirdColumn + blue), "1");
  EXPECT_EQ(getDlgItemText(dialog, thirdColumn + red), "");

  // Without Shift the click leaves sector 8 as the only choice, so the reset spares sector 1.
  bench.dragOnPreview({{300, 10}});
  click(dialog, resetCommand);
  EXPECT_EQ(grid().values[8], SectorValues());
  EXPECT_NE(grid().values[1], SectorValues());
  QTest::keyClick(item<QWidget>(dialog, thirdColumn), Qt::Key_A, Qt::ControlModifier);
  EXPECT_TRUE(view.choices[1].selected.all());
  // Typing into a field narrows the choice from all sectors to the field's own, which is bit 8.
  typeText(dialog, thirdColumn + cyan, "-13");
  EXPECT_EQ(bench.frame().cm12Values[8 * 6 + cyan], -13);
  EXPECT_EQ(view.choices[1].selected, 1 << 8);
}

TEST_F(SelectiveDialog, TheWheelAddsFromItsCentreAndTakesAwayFromItsKnobs) {
  // The drag passes red at 40 on its way to yellow at 20. Red ends at 0 again, since each move
  // starts from the values at the press.
  dragWheel({wheel.centre(), wheel.handle(red, 40), wheel.handle(yellow, 20)});
  dragWheel({wheel.knob(blue), wheel.handle(blue, -30)});
  EXPECT_EQ(grid().values[red], (SectorValues{0, 0, -30, 0, 0, 20}));
  // At the centre yellow drops to 0, but far outside and off its axis the drag loses its effect,
  // and 20 returns.
  dragWheel({wheel.handle(yellow, 20), wheel.centre(), {0, 900}});
  EXPECT_EQ(grid().values[red][yellow], 20);
  dragWheel({wheel.handle(yellow, 20), wheel.handle(yellow, 10), wheel.handle(yellow, 5)},
            Qt::ControlModifier);
  EXPECT_EQ(grid().values[red], (SectorValues{5, 5, 5, 5, 5, 5}));
  // A whole drag is one undo step, however many moves it had.
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(grid().values[red], (SectorValues{0, 0, -30, 0, 0, 20}));
}

TEST_F(SelectiveDialog, UndoAndCancelBringBackTheMasksWithTheFrame) {
  const FrameSettings before = bench.frame();
  click(dialog, Selective::addButton);
  drawMask();
  EXPECT_STREQ(bench.frame().colorLayers.layers[1].maskName, "Maske_1");
  click(dialog, SectorPage::linkButton);
  // With Alt the outline is taken away from the mask. It covers everything from x = 50 on, so the
  // mask from 10 to 110 shrinks to 10 to 50.
  bench.dragOnPreview({{50, 0}, {200, 0}, {200, 90}, {50, 90}}, Qt::AltModifier);
  EXPECT_EQ(maskRegion(), Region({10, 10, 50, 60}));
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(maskRegion(), Region({10, 10, 110, 60}));

  auto* layers = item<QTabBar>(dialog, Selective::layerTabs);
  QTest::mouseClick(layers, Qt::LeftButton, {}, layers->tabRect(0).center());
  EXPECT_EQ(getDlgItemText(dialog, MaskItems().combo), "<Keine Maske>");
  click(dialog, cancelCommand);
  EXPECT_EQ(bench.frame(), before);
  EXPECT_EQ(bench.appStore().countRecords(correctionMaskType), 0);
}

TEST_F(SelectiveDialog, AnotherEscapeAfterDrawingLosesNoMask) {
  drawMask();
  // The drawn mask makes this Escape raise the question, and cancelling that must keep both the
  // dialog and the mask.
  whenDialogOpens([](CblDialog& question) { question.sendCommand(cancelCommand); });
  QTest::keyClick(&dialog, Qt::Key_Escape);
  EXPECT_TRUE(dialog.isVisible());
  EXPECT_EQ(maskRegion(), Region({10, 10, 110, 60}));
}

TEST_F(SelectiveDialog, UndoBringsBackADeletedMask) {
  constexpr int deleteEntry = 4, deleteButton = 1469, closeButton = 1470;
  drawMask();
  whenDialogOpens([](CblDialog& masks) {
    masks.findChild<QListWidget*>()->selectAll();
    click(masks, deleteButton);
    click(masks, closeButton);
  });
  item<QComboBox>(dialog, MaskItems().combo)->setCurrentIndex(deleteEntry);
  // Setting the index from code does not emit activated, which stands for a choice by the user.
  emit item<QComboBox>(dialog, MaskItems().combo)->activated(deleteEntry);
  EXPECT_STREQ(bench.frame().maskName, "");
  dialog.sendCommand(undoCommand);
  EXPECT_STREQ(bench.frame().maskName, "Maske_1");
  EXPECT_EQ(maskRegion(), Region({10, 10, 110, 60}));
}

TEST_F(SelectiveDialog, ALayerLosesTheNameOfAMaskThatIsGone) {
  click(dialog, Selective::addButton);
  // No mask is stored under this name. The layer loses it only on becoming current, which the
  // deletion of the second layer brings about.
  bench.editFrame([](FrameSettings& frame) { textToField("fort", frame.colorLayers.layers[0].maskName); });
  click(dialog, Selective::deleteButton);
  EXPECT_STREQ(bench.frame().colorLayers.layers[0].maskName, "");
}

TEST_F(SelectiveDialog, PresetsFollowTheKindOfTheLayer) {
  SectorGrid twelve{12};
  twelve.values[11][green] = 7;
  // Stored before the switch to twelve sectors, because that is when the list of presets is
  // renewed.
  ASSERT_TRUE(savePreset(bench.appStore(), "P0cm", "Abend", recordOfGrid(twelve)));
  ASSERT_TRUE(installFactorySectorPresets(bench.appStore()));
  click(dialog, Selective::twelveSectors);
  emit item<QComboBox>(dialog, Selective::presetCombo)->activated(0);
  EXPECT_EQ(grid(), twelve);
  EXPECT_EQ(getDlgItemText(dialog, Selective::presetCombo), "Abend");

  whenDialogOpens<QMenu>([](QMenu& menu) {
    const auto entries = menu.actions();
    menu.setActiveAction(*std::ranges::find(entries, "kälter", &QAction::text));
    QTest::keyClick(&menu, Qt::Key_Return);
  });
  click(dialog, SectorPage::firstHeader + 4);
  EXPECT_EQ(grid().values[4], (SectorValues{0, 0, 0, 25, 0, -15}));
  EXPECT_EQ(grid().values[11][green], 7);
  EXPECT_EQ(getDlgItemText(dialog, Selective::presetCombo), "Speichern...");
}

TEST_F(SelectiveDialog, TheAutomaticMeasuresOnceAndGoesWithResetAll) {
  click(dialog, Selective::automaticCheck);
  const auto normal = bench.frame().sixColorShift;
  // Only the strength changes, so the saturations measured for the check box serve again.
  typeText(dialog, Selective::strengthNumber, "25");
  EXPECT_EQ(bench.options.Internal_autoSatStrength, 25);
  EXPECT_NE(bench.frame().sixColorShift, normal);
  EXPECT_EQ(measurements, 1);

  clickBar(SectorPage::hueBar, 0.2);
  click(dialog, Selective::addButton);
  // With Alt held, the reset command resets everything: the shift, the added layer and the
  // sectors.
  QTest::keyPress(&dialog, Qt::Key_Alt);
  dialog.sendCommand(resetCommand);
  QTest::keyRelease(&dialog, Qt::Key_Alt);
  EXPECT_FALSE(hasSelectiveCorrection(bench.frame()));
  EXPECT_FALSE(isItemChecked(dialog, Selective::automaticCheck));
  EXPECT_EQ(item<QTabBar>(dialog, Selective::layerTabs)->count(), 1);
}

}  // namespace
