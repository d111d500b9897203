#pragma once

#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/quad.h"

/// Millimetres; it may lie either way round.
struct PictureSize {
  double width = 0, height = 0;
};

struct FrameSearchParams {
  std::vector<PictureSize> sizes{};  ///< that are expected; any without them
  bool filmStrip = false;
  bool isOnClearBase = false;  ///< the pictures are denser than what lies around them
};

/// Finds pictures by their straight sides, which are turned by up to 5 degrees: for film, where a picture may
/// differ little from what is around it but its size is known.
class CblHoughLineFinder {
 public:
  /// The bitmap has colours and outlives the finder.
  CblHoughLineFinder(const Bitmap& preview, double pixelsPerInch);

  /// Gives the frames in pixels of the preview, row by row. With `oneFrame` the region is a slot of a holder:
  /// it holds one picture, or one strip of 35 mm film.
  std::vector<Quad> findFrames(const Rect& region, const FrameSearchParams& params, bool oneFrame) const;

 private:
  const Bitmap& preview_;
  double pixelsPerInch_;
};
