#pragma once

#include <functional>

#include "calibration/calibration_steps.h"
#include "session/ui/about.h"

class MainWorkbench;
class TaggedRecordFile;

// What the library `Netporter` does for the program. All of it is empty while no server is set, so that
// nothing of it is offered and the library isn't even loaded.

InternetCommands internetCommands();
ReferenceDownload referenceDownload();
/// Shows the welcome dialog, also when the user has switched it off.
std::function<void()> welcomeCommand(TaggedRecordFile& appStore);

/// Gives the about box its buttons, and greets the user when the first picture is on the screen.
void wireInternet(MainWorkbench& workbench);
