#pragma once

#include <optional>

#include "imaging/geometry/frame_outline.h"
#include "imaging/geometry/preview_geometry.h"
#include "settings/frame_settings.h"

/// The pixels of the preview that a frame covers.
struct FramePlace {
  explicit FramePlace(const Rect& pixels) : rect(pixels) {}
  /// `borderPercent` of its size are left out, as in `shrinkByBorder`.
  FramePlace(const FrameSettings& frame, const PreviewGeometry& geometry, int borderPercent = 0);

  bool isEmpty() const { return rectWidth(rect) <= 0 || rectHeight(rect) <= 0; }
  /// Empty in rows that the frame doesn't cross.
  RowSpan spanOfRow(int y) const;

  Rect rect;                            ///< upright around the frame, within the preview
  std::optional<FrameOutline> outline;  ///< of a frame that is turned by a free angle
};

/// It answers false while a zoom hides a part of the frame.
bool showsWholeFrame(const PreviewGeometry& geometry, const FrameSettings& frame);
