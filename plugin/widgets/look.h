#pragma once

class QApplication;

/// Whether the desktop shows light text on dark windows.
bool isDesktopDark();

/// Gives all windows of the program their common look: neutral greys that leave the eye to the picture, flat
/// controls, the same distances everywhere. Call it once, when the application object exists.
void applyLook(QApplication& application, bool dark = isDesktopDark());
