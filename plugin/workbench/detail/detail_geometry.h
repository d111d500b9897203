#pragma once

#include "imaging/geometry/orientation.h"
#include "settings/frames/output_size.h"

/// Leads between the inches of a picture and the pixels that a frame delivers of it, turned and mirrored as
/// the user sees them. Like the preview it leaves the free angle out.
class DetailGeometry {
 public:
  DetailGeometry(const FrameSettings& frame, const PictureFacts& picture);

  /// The result is empty when the frame lies outside the picture.
  Rect framePixels() const { return orientRect(geometry_.pixels, geometry_.picture, steps_); }
  /// Gives so many pixels around a place, moved into the frame and no larger than that.
  Rect viewAround(DoublePoint place, PixelSize size) const;
  /// Adds as much around it as the corrections need to give these pixels as in the whole frame.
  Rect withSurroundings(const Rect& pixels, const FrameSettings& frame) const;

  DoubleRect areaOf(const Rect& pixels) const;
  DoublePoint middleOf(const Rect& pixels) const;
  /// The frame that delivers only these pixels. Its `rotationBox` stays that of the whole.
  FrameSettings frameOf(const Rect& pixels, FrameSettings frame) const;

 private:
  FrameGeometry geometry_;
  OrientationEntry steps_;
};
