#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "retouch/clone/brush_mask.h"

/// Leads between the units of a record's strokes and some grid of pixels.
struct CloneGrid {
  /// The grid's pixel 0, 0 begins at `origin`, in inches of the picture; `scale` is its pixels for an inch.
  CloneGrid(const CloneRecord& record, DoublePoint origin, DoublePoint scale);

  /// Where the record's frame lies.
  Rect frame;

  // Places, and ways or sizes.
  Point placeInPixels(Point units) const;
  Point wayInPixels(Point units) const;
  Point placeInUnits(DoublePoint pixels) const;
  Point wayInUnits(DoublePoint pixels) const;

  /// Width and height of a stroke's brush.
  Point brushInPixels(const CloneStroke& stroke) const;

 private:
  DoublePoint corner_, pixelsPerUnit_;
};

/// A `ClonePoint` in pixels.
struct CloneDab {
  Rect target;   ///< what is left of the brush where both it and its source are allowed
  Point corner;  ///< of the whole brush
  Point way;     ///< from the target to the source

  Rect source() const { return offsetRect(target, way.x, way.y); }
};

/// It gives nothing when no pixel of it is left.
std::optional<CloneDab> clipClonePair(const ClonePoint& point, Point brushSize, const CloneGrid& grid,
                                      const Rect& allowed);

/// A weight of the mask in 14 bits.
constexpr int cloneWeight(int maskValue) {
  return (maskValue * 16384 + 127) / 255;
}

/// `samplesAt(place, channel)` points at a sample and those to its right. Where source and target overlap,
/// the source is what has just been painted.
template <class SamplesAt>
void blendCloneRect(const CloneDab& dab, const BrushMask& mask, int channels, SamplesAt samplesAt) {
  const int left = dab.target.left, width = rectWidth(dab.target);
  for (int y = dab.target.top; y < dab.target.bottom; ++y) {
    const auto weights = mask.view().row(y - dab.corner.y).subspan(left - dab.corner.x, width);
    for (int channel = 0; channel < channels; ++channel) {
      auto* target = samplesAt(Point{left, y}, channel);
      const auto* source = samplesAt(Point{left + dab.way.x, y + dab.way.y}, channel);
      for (int x = 0; x < width; ++x) {
        const int weight = cloneWeight(weights[x]);
        target[x] = std::remove_reference_t<decltype(*target)>(
            (weight * source[x] + (cloneWeight(255) - weight) * target[x]) >> 14);
      }
    }
  }
}
