#include <gmock/gmock.h>

#include <QAbstractSlider>
#include <QDockWidget>

#include "widgets/controls/marker_strip.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/input/modal_scope.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/main_window.h"

using testing::ElementsAre;

namespace {

enum InputItem { nameInput = 10, choice, entries, amount, amountNumber, whole, graph, strip, tool };
constexpr int firstToolKeyCommand = 1060;

struct Window : CblMainWindow {
  explicit Window(const Node& content) : CblMainWindow(nullptr, "") {
    setContent(content);
    show();
    QApplication::processEvents();
  }
  void onCommand(int id) override { commands.push_back(id); }
  std::vector<int> commands;
};

TEST(Input, KeysOfTheWindowComeBeforeThoseOfItsControlsAndDocks) {
  Window window(column({edit(nameInput, "Dia"), list(entries, {"a"})}));
  auto* page = new CblDialog(nullptr, "", combo(choice, {"a", "1"}));
  window.addDock("page", "", page);
  QTest::keyClick(window.findItem(nameInput), Qt::Key_1, Qt::ControlModifier | Qt::AltModifier);
  QTest::keyClick(window.findItem(nameInput), Qt::Key_A, Qt::ControlModifier);
  QTest::keyClick(page->findItem(choice), Qt::Key_Z, Qt::ControlModifier);
  QTest::keyClick(window.findItem(entries), Qt::Key_Shift);
  QTest::keyClick(&window, Qt::Key_Escape);
  QApplication::processEvents();
  EXPECT_THAT(window.commands, ElementsAre(firstToolKeyCommand, undoCommand));
  EXPECT_EQ(getDlgItemText(window, nameInput), "Dia");
}

TEST(Input, TheGateRefusesCloseAndLetsAHeldSliderGo) {
  Window window(slider(amount, 0, 9));
  auto* held = item<QAbstractSlider>(window, amount);
  QTest::mousePress(held, Qt::LeftButton);
  runWithProgress(&window, {}, [&](Progress&) {
    runOnInterface([&] {
      QTest::mouseRelease(held, Qt::LeftButton);
      window.close();
    });
  });
  EXPECT_FALSE(held->isSliderDown());
  EXPECT_TRUE(window.isVisible());
}

TEST(Input, NumbersShowEveryStepAndRoundWhatIsTyped) {
  Window window(
      row({slider(amount, 0, 9), number(amountNumber, decimalScale(0, 1, 1)), number(whole, 0, 9)}));
  for (int step = 0; step <= 9; ++step) {
    setSliderPos(window, amount, step);
    EXPECT_EQ(getDlgItemText(window, amountNumber), "0." + std::to_string(step));
  }
  typeText(window, whole, "5.9");
  EXPECT_EQ(getDlgItemFloat(window, whole), 6);
}

TEST(Input, HeldKeysAreKnownAndCtrlWithShiftIsAlt) {
  Window window(label("a"));
  QTest::keyPress(&window, Qt::Key_Control);
  EXPECT_TRUE(isControlHeld());
  QTest::keyPress(&window, Qt::Key_Shift);
  EXPECT_EQ(heldModifiers(), Qt::AltModifier);
  for (Qt::Key key : {Qt::Key_Shift, Qt::Key_Control}) QTest::keyRelease(&window, key);
  EXPECT_EQ(heldModifiers(), Qt::NoModifier);
}

TEST(Input, MarkersKeepTheirOrderAndCarryTheMiddle) {
  Window window(control<CblMarkerStrip>(strip, 0, 100, std::vector<QColor>(3)));
  auto& markers = *item<CblMarkerStrip>(window, strip);
  markers.setCarried(1);
  QTest::mouseClick(&markers, Qt::LeftButton, {}, {markers.width() / 5, 5});
  EXPECT_NEAR(markers.value(1), 60, 1);
  for (int step = 0; step < 100; ++step) QTest::keyClick(&markers, Qt::Key_Right);
  EXPECT_THAT((std::array{markers.value(0), markers.value(1), markers.value(2)}), ElementsAre(98, 99, 100));
}

TEST(Layout, ToolsWrapAndAWindowFindsItsLayoutAgain) {
  constexpr int tools = 12;
  Nodes buttons;
  for (int id = tool; id < tool + tools; ++id) buttons.push_back(toolButton(id, "brush"));
  Node content = row({toolColumn(buttons), canvas(graph, {50, 50}, [](QPainter&, QSize) {})});
  Window window(content);
  window.addDock("page", "", new QWidget)->setFloating(true);
  window.resize(500, 300);
  QWidget& last = *window.findItem(tool + tools - 1);
  EXPECT_TRUE(
      QTest::qWaitFor([&] { return last.x() > 0 && last.parentWidget()->rect().contains(last.geometry()); }));

  CblMainWindow next(nullptr, "");
  next.restoreLayout("no layout");
  next.restoreLayout(window.saveLayout());
  QDockWidget* dock = next.addDock("page", "", new QWidget);
  next.show();
  EXPECT_EQ(next.size(), window.size());
  EXPECT_TRUE(dock->isFloating());
  next.hide();
  EXPECT_FALSE(dock->isVisible());
}

TEST(Hints, ARuleServesEveryItemAndTheOverrideAll) {
  Window window(edit(nameInput));
  registerDialogToolTips(window, 0, [](int) { return Hint{"Name"}; });
  std::vector<std::string> shown;
  setHintBox([&](const Hint& hint) { shown.push_back(hint.text); });
  QEnterEvent enter({}, {}, {});
  QApplication::sendEvent(window.findItem(nameInput), &enter);
  setHintOverride(Hint{"Assistent"});
  QApplication::sendEvent(window.findItem(nameInput), &enter);
  setHintOverride({});
  setHintBox({});
  EXPECT_THAT(shown, ElementsAre("Name", "Assistent", "Assistent", ""));
}

TEST(Layout, OnlyWhatCanGrowGrows) {
  Node picture = canvas(graph, {100, 100}, [](QPainter&, QSize) {});
  Window window(row({column({button(tool, "a")}), picture}));
  EXPECT_EQ(window.findItem(tool)->width(), window.findItem(tool)->sizeHint().width());

  CblDialog dialog(nullptr, "", column({picture, row({label("a"), edit(nameInput)})}));
  dialog.show();
  QApplication::processEvents();
  int height = dialog.height();
  showRow(dialog, nameInput, false);
  QApplication::processEvents();
  EXPECT_LT(dialog.height(), height);
  EXPECT_EQ(dialog.findItem(graph)->height(), 100);
}

}  // namespace
