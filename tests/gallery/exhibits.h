#pragma once

#include <QString>
#include <functional>
#include <vector>

/// Something to look at.
struct Exhibit {
  const char* name;
  std::function<void()> open;  ///< returns when the window is closed
  int settleTime = 100;        ///< milliseconds until its picture is taken
};

/// A main window with tool column, dock and a correction dialog.
std::vector<Exhibit> pictureExhibits(const QString& photograph);
/// Dialogs as the corrections have them, and a page for each kind of control.
std::vector<Exhibit> dialogExhibits();
/// Alerts, notices, progress.
std::vector<Exhibit> standardExhibits();
/// What the program draws itself, and choosers for names, folders and files.
std::vector<Exhibit> paneExhibits();
