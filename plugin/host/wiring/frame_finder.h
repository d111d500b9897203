#pragma once

class MainWorkbench;

/// Jobs use these, which frame every picture without asking for a layout; the second runs the image automatic
/// too.
inline constexpr int findAllFramesCommand = 0xfffe, findAndCorrectCommand = 0xfffd;

/// The button that finds frames, its menu of layouts, and the commands above.
void wireFrameFinder(MainWorkbench& workbench);

/// Frames the patches of a printed target, or else the largest area, without the user's inset.
void findTargetFrame(MainWorkbench& workbench);
