#pragma once

#include "imaging/geometry/preview_geometry.h"
#include "settings/frames/frame_list.h"

enum class FrameOrder { rowsFromLeft, columnsFromTop, rowsFromRight, columnsFromBottom, bySize, reversed };

/// Rows and columns are those that the user sees on the preview. The first frame becomes the current one.
FrameList sortFrames(const FrameList& frames, FrameOrder order, const PreviewGeometry& preview);
