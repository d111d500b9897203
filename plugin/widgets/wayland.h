#pragma once

class QApplication;
class QObject;

// Under Wayland a program neither knows nor decides where its windows are, and can't activate one.

bool knowsWindowPlaces();

/// Qt takes every window to lie in the corner of the screen, and so lets a menu near the lower edge run out
/// of it. From now on menus and lists stay above the lower edge of their window, if they fit there.
void keepPopupsInsideWindows(QApplication& application);

/// A list gets its keys by way of its window, so the Enter or Esc that closes it would close the dialog too.
/// As long as `owner` lives, such a key ends with the list.
void keepClosingKeysInPopups(QObject& owner);
