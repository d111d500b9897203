#pragma once

class QApplication;

// Under Wayland a program neither knows nor decides where its windows are, and can't activate one.

bool knowsWindowPlaces();

/// Qt takes every window to lie in the corner of the screen, and so lets a menu near the lower edge run out
/// of it. From now on menus and lists stay above the lower edge of their window, if they fit there.
void keepPopupsInsideWindows(QApplication& application);
