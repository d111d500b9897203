#pragma once

#include <vector>

#include "imaging/geometry/preview_geometry.h"
#include "imaging/geometry/quad.h"
#include "settings/frame_settings.h"

// The searches give quadrilaterals in pixels of the preview as the file lies, neither turned nor mirrored.
// The pixel x covers x to x + 1.

struct DeskewedQuad {
  Quad corners;
  double angle = 0;  ///< radians, counter-clockwise like a frame's: turned by it, they lie where they were
};
/// Turns the corners about their centre until the flatter edge at the topmost one is level.
DeskewedQuad deskewQuad(const Quad& quad);

/// Orders them as one reads: a row is those whose centres lie beside its topmost one.
std::vector<Quad> orderedByRows(std::vector<Quad> quads);

/// Converts from preview pixels to inches of the picture, and back.
Quad quadInInches(const Quad& pixels, const PreviewGeometry& geometry);

/// Makes the frame the turned rectangle that fits the corners (inches) best.
void setFrameOutline(FrameSettings& frame, const Quad& corners);
/// The same for a calibration target: the corners are noted as `it8Corners`.
void setFrameFromQuad(FrameSettings& frame, const Quad& corners);
