#pragma once

class MainWorkbench;

/// The button that finds frames, and its menu of layouts.
void wireFrameFinder(MainWorkbench& workbench);

/// Frames every picture of the preview without asking for a layout: for jobs.
void findAllFrames(MainWorkbench& workbench);
/// Frames the largest area, without the user's inset: for a printed target.
void findTargetFrame(MainWorkbench& workbench);
