#pragma once

class MainWorkbench;

/// The help buttons of all windows, and the main window's two. Before any window that has one is made.
void wireHelp(MainWorkbench& workbench);
