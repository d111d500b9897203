#pragma once

#include <vector>

#include "imaging/geometry/orientation.h"
#include "settings/frames/frame_list.h"

enum class FrameOrder { rowsFromLeft, columnsFromTop, rowsFromRight, columnsFromBottom, bySize, reversed };

/// Rows and columns are those that the user sees. The first frame becomes the current one, and all keep their
/// numbers.
FrameList sortFrames(const FrameList& frames, FrameOrder order, const PreviewOrientation& orientation);

/// The frames as files and labels number them: in the order that the user has chosen, or else by rows. The
/// list itself begins with the one that was clicked last.
std::vector<FrameSettings> numberedFrames(const FrameList& frames, const PreviewOrientation& orientation);
