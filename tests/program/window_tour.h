#pragma once

#include <QStringList>
#include <functional>
#include <vector>

class QWidget;

/// A line of tools/screenshots.txt.
struct WayToWindow {
  QString name;
  QStringList steps;
};

std::vector<WayToWindow> readWaysToWindows(const QString& path);

/// In the script of `runProgram`, this takes the steps from the main window on, gives `visit` the window that
/// they end in, and closes what they have opened. `visit` isn't called when a step finds no such entry.
void visitWindow(const QStringList& steps, const std::function<void(QWidget&)>& visit);
