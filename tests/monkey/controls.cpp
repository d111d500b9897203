#include "tests/monkey/controls.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTabBar>
#include <map>
#include <optional>

#include "widgets/dialog.h"
#include "widgets/picture/picture_view.h"

namespace {

constexpr int quitItem = 1018;
constexpr int smallestSurface = 60;

/// The page or dialog that holds the control; null outside of these.
const CblDialog* dialogAround(const QWidget& control) {
  for (QWidget* outer = control.parentWidget(); outer; outer = outer->parentWidget()) {
    if (auto* dialog = dynamic_cast<CblDialog*>(outer)) return dialog;
    if (outer->isWindow()) break;
  }
  return nullptr;
}

std::optional<int> itemIdOf(const QWidget& control) {
  if (const CblDialog* dialog = dialogAround(control)) return dialog->findItemId(&control);
  return {};
}

QString textOf(const QWidget& control) {
  const QString text = control.property("text").toString();
  return (text.isEmpty() || control.inherits("QLineEdit") ? control.toolTip() : text).simplified().left(40);
}

bool endsWindow(const QAbstractButton& button) {
  const int id = itemIdOf(button).value_or(0);
  return id == okCommand || id == cancelCommand || id == quitItem ||
         QStringList{"OK", "Abbrechen", "Schließen", "Cancel"}.contains(button.text().remove('&'));
}

std::optional<ControlKind> kindOf(QWidget& control) {
  using enum ControlKind;
  if (auto* pressed = qobject_cast<QAbstractButton*>(&control)) return endsWindow(*pressed) ? exit : button;
  if (qobject_cast<QComboBox*>(&control)) return combo;
  if (qobject_cast<QAbstractItemView*>(&control)) return list;
  if (qobject_cast<QLineEdit*>(&control) || qobject_cast<QPlainTextEdit*>(&control)) return field;
  if (qobject_cast<QScrollBar*>(&control) || qobject_cast<QLabel*>(&control)) return label;
  if (qobject_cast<QAbstractSlider*>(&control) || qobject_cast<QTabBar*>(&control)) return slider;
  if (dynamic_cast<PictureView*>(&control)) return surface;
  const auto* area = qobject_cast<QAbstractScrollArea*>(control.parentWidget());
  const bool paintsItself = area && (area->inherits("CblThumbnailGrid") || area->inherits("QGraphicsView"));
  if (paintsItself && area->viewport() == &control) return surface;
  if (control.findChild<QWidget*>())
    return control.property("checkable").toBool() ? std::optional(label) : std::nullopt;
  if (typeid(control) == typeid(QWidget) || typeid(control) == typeid(QFrame)) return {};
  return std::min(control.width(), control.height()) < smallestSurface ? slider : surface;
}

bool staysInFolder(const QWidget& control) {
  return control.objectName() == "fileTypeCombo" || itemIdOf(control);
}

}  // namespace

QWidgetList openWindows() {
  QWidgetList windows = QApplication::topLevelWidgets();
  windows.removeIf([](const QWidget* window) {
    return !window->isVisible() || !window->windowHandle() || window->windowType() == Qt::ToolTip;
  });
  std::ranges::sort(windows, {}, [](const QWidget* window) { return windowName(*window); });
  return windows;
}

bool isMainWindow(const QWidget& window) {
  return window.property("isSettled").isValid();
}

QString windowName(const QWidget& window) {
  if (window.inherits("CblPrintDialog")) return "print dialog";
  if (isMainWindow(window)) return window.inherits("LightTableWindow") ? "light table" : "main window";
  return window.windowTitle().isEmpty() ? window.metaObject()->className()
                                        : window.windowTitle().simplified();
}

bool startsLongWork(const QString& window, const QString& control) {
  constexpr std::pair<const char*, const char*> starts[] = {{"Vardeck", " 1010"},
                                                            {"Brightlane Pallantor", " 1319"},
                                                            {"Bildmedien entladen", "Button 1449"},
                                                            {"Dateien umbenennen", "Button 1"}};
  return std::ranges::any_of(
      starts, [&](const auto& start) { return window == start.first && control.endsWith(start.second); });
}

std::vector<Control> controlsOf(QWidget& window) {
  if (qobject_cast<QMenu*>(&window)) return {{&window, ControlKind::menu, {}, {}}};
  const bool isChooser = qobject_cast<QFileDialog*>(&window);
  std::vector<Control> controls{{&window, isChooser ? ControlKind::chooser : ControlKind::window, {}, {}}};
  std::map<QString, int> namesakes;
  for (QWidget* widget : window.findChildren<QWidget*>()) {
    if (widget->window() != &window || !widget->isVisible() || widget->size().isEmpty()) continue;
    const std::optional<ControlKind> kind = kindOf(*widget);
    if (!kind || (isChooser && !staysInFolder(*widget))) continue;
    QString name = QString("%1 %2").arg(widget->metaObject()->className()).arg(itemIdOf(*widget).value_or(0));
    if (const int before = namesakes[name]++) name += QString("/%1").arg(before);
    if (widget->isEnabled()) controls.push_back({widget, *kind, name, textOf(*widget)});
  }
  return controls;
}
