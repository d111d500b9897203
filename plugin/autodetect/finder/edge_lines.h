#pragma once

#include <array>
#include <vector>

#include "imaging/bitmap.h"

/// The lightness of a part of a bitmap, 0 to 255.
struct LightnessPlane {
  int width = 0, height = 0;
  std::vector<float> values{};

  /// Each value is the mean of `factor` x `factor` pixels. The region lies in the bitmap.
  static LightnessPlane of(const Bitmap& bitmap, const Rect& region, int factor);
  float at(int x, int y) const { return values[std::size_t(y) * width + x]; }
  LightnessPlane transposed() const;
};

/// A nearly level line. Places count from the plane's centre.
struct EdgeLine {
  double offset = 0;           ///< where it crosses the middle column
  std::vector<float> votes{};  ///< summed up from the left, segment by segment
  double firstSegmentPlace = 0;

  float total() const { return votes.back(); }
  /// Tells how many pixels of it lie on an edge between two places.
  double lengthOnEdges(double from, double to) const;
};

/// The nearly level edges of a plane that can be the side of a picture: outside it, film base or mount are
/// calm. That tells them from most edges within a picture, however faint they are.
class EdgeLines {
 public:
  enum Kind { upper, lower };

  /// With `isOutsideLighter`, only edges of that kind count.
  explicit EdgeLines(const LightnessPlane& plane, bool isOutsideLighter = false);

  /// The lines of this slope with most votes, the best first.
  std::vector<EdgeLine> strongest(Kind kind, double slope, std::size_t count) const;

 private:
  int rowShift(int segment, double slope) const;

  int width_, rows_, segments_;
  /// It holds 0 to 1 for the place above each row, by kind and segment.
  std::array<std::vector<std::vector<float>>, 2> evidence_;
};
