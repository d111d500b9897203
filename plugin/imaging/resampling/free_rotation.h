#pragma once

#include "imaging/image_view.h"
#include "platform/geometry.h"

// Rotation by any angle. Positive angles turn points counter-clockwise on the screen, as a frame's rotation
// angle does.

/// Rounded to a whole pixel and moved by `offset`. Pixels are `pixelHeight` times as high as wide.
Point rotatePointAround(Point point, Point centre, Point offset, float radians, float pixelHeight = 1);

/// How a block of a turned picture lies in the whole. All positions are output pixels; `offset` leads from
/// there to the source's pixels.
struct RotatedBlock {
  Rect target;              ///< what to fill, clipped to the destination
  Point destinationOrigin;  ///< the destination's first pixel
  Point sourceOrigin;       ///< the source buffer's first pixel
  Point centre, offset;
  float radians = 0;
  float pixelHeight = 1;          ///< for a width of 1, in the source and in the output
  int interpolatedChannels = -1;  ///< the others take the nearest sample; -1 interpolates all
};

/// Fills a block with the source turned clockwise on the screen. Positions outside the source repeat its
/// border. Sample is std::uint8_t or std::uint16_t.
template <class Sample>
void resampleRotated(SourceView<Sample> source, ImageView<Sample> destination, const RotatedBlock& block,
                     SampleLayout layout);
