#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QHelpEvent>
#include <QLineEdit>
#include <QScrollBar>
#include <QTabBar>
#include <set>

#include "tests/program/program_test.h"
#include "tests/program/window_tour.h"

namespace {

/// What the main window may cover of the smallest screen, 1366 x 768.
constexpr QSize room(1366, 730);

/// Controls are those of the description, without the parts that Qt makes for them.
bool isControl(const QWidget& widget) {
  if (qobject_cast<const QScrollBar*>(&widget) || qobject_cast<QTabBar*>(widget.parent())) return false;
  return qobject_cast<const QAbstractButton*>(&widget) || qobject_cast<const QAbstractSlider*>(&widget) ||
         qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QLineEdit*>(&widget);
}

/// It gives 0 for what is no item.
int itemIdOf(const QWidget& control) {
  for (QWidget* parent = control.parentWidget(); parent; parent = parent->parentWidget()) {
    auto* dialog = dynamic_cast<CblDialog*>(parent);
    if (dialog) return dialog->findItemId(&control);
  }
  return 0;
}

bool hasHint(QWidget& control) {
  const QPoint middle = control.rect().center();
  QHelpEvent request(QEvent::ToolTip, middle, control.mapToGlobal(middle));
  return QApplication::sendEvent(&control, &request) && request.isAccepted();
}

/// It also finds those of the pages and rows that aren't shown at the moment.
std::set<std::string> faultsOf(QWidget& window) {
  constexpr int alertAnswer = 1399, neverAgain = 1438;
  const std::set<int> plainWithoutHint{okCommand, cancelCommand, alertAnswer, neverAgain};
  std::set<std::string> faults;
  if (window.minimumSizeHint().expandedTo(room) != room) faults.insert("too large");
  for (QWidget* control : window.findChildren<QWidget*>()) {
    const int id = isControl(*control) && control->window() == &window ? itemIdOf(*control) : 0;
    if (id == 0 || plainWithoutHint.contains(id)) continue;
    auto* button = qobject_cast<QAbstractButton*>(control);
    const std::string name = std::to_string(id) + (button ? " " + button->text().toStdString() : "");
    if (!hasHint(*control)) faults.insert(name + " has no hint");
    const bool paintsItself = !control->inherits("QPushButton") && !control->inherits("QToolButton");
    if (!paintsItself && button->isVisible() && button->text().isEmpty() && button->icon().isNull())
      faults.insert(name + " is empty");
  }
  return faults;
}

using EveryWindow = ProgramTest;

TEST_F(EveryWindow, FitsASmallScreenAndExplainsItsControls) {
  const std::vector<WayToWindow> ways = readWaysToWindows(WINDOW_LIST);
  ASSERT_FALSE(ways.empty());
  runProgram([&] {
    for (const auto& [name, steps] : ways) {
      std::set<std::string> faults{"not reached"};
      visitWindow(steps, [&](QWidget& window) { faults = look([&] { return faultsOf(window); }); });
      EXPECT_THAT(faults, testing::IsEmpty()) << name.toStdString();
    }
  });
}

}  // namespace
