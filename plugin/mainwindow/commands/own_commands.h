#pragma once

class MainWorkbench;

// The commands that the main window has by itself.

/// Open, preview, scan, quit, about, turn and mirror.
void addPictureCommands(MainWorkbench& workbench);
/// Delete, sort, undo, the whole picture.
void addFrameCommands(MainWorkbench& workbench);
void addZoomCommands(MainWorkbench& workbench);
/// What F5, F6 and F7 show while they are held, and the button for the brightest and darkest place.
void addQuickViews(MainWorkbench& workbench);
