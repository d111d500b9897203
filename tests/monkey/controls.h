#pragma once

#include <QWidget>
#include <vector>

// What the monkey sees. All of it is for the interface thread.

enum class ControlKind { window, chooser, menu, button, exit, combo, list, field, slider, surface, label };

struct Control {
  QWidget* widget;
  ControlKind kind;
  QString name;  ///< the same in every run, and no other control of the window has it
  QString text;
};

/// They stand in the order of their names.
QWidgetList openWindows();
QString windowName(const QWidget& window);
bool isMainWindow(const QWidget& window);

/// Jobs, hot folders, the import of a card and new names begin with such a button.
bool startsLongWork(const QString& window, const QString& control);

/// The window itself, then all that is shown and enabled in it. Of a file chooser nothing that leads to other
/// folders.
std::vector<Control> controlsOf(QWidget& window);
