#pragma once

#include <functional>

class QWidget;

/// Tells whether Shift, B and L are held down at this moment. Only X11 tells.
bool areServiceKeysDown();

/// Lets the user delete the settings, or gather them for the support. No session may be open.
/// `writeSupportLog` puts a fresh log into the support folder.
void runServiceDialog(QWidget* owner, const std::function<bool()>& writeSupportLog);
