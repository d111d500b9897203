#pragma once

class MainWorkbench;

/// The button that finds frames, with its menu of layouts.
void wireFrameFinder(MainWorkbench& workbench);

/// Frames the patches of a printed target, or else the largest area, without the user's inset.
void findTargetFrame(MainWorkbench& workbench);
