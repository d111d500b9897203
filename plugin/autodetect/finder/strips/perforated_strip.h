#pragma once

#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/quad.h"

/// A strip of 35 mm film. Its perforation gives its place, angle and scale, whatever resolution the file
/// states.
struct PerforatedStrip {
  // These are millimetres.
  static constexpr double pitch = 4.75, rowsApart = 28.17;

  /// The centres of the holes on both sides, pair by pair. The lower row lies clockwise of the strip's way.
  std::vector<DoublePoint> upper, lower;

  /// It reaches from the first hole to the last.
  double length() const { return pitch * double(upper.size() - 1); }
  /// `along` counts from the first hole, `across` from the strip's middle towards the lower row.
  DoublePoint toPixels(double along, double across) const;
};

/// It also finds a strip of which the bitmap's edge cuts one row off.
std::vector<PerforatedStrip> findPerforatedStrips(const Bitmap& bitmap);
