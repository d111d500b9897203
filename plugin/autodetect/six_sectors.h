#pragma once

#include <array>
#include <optional>

#include "imaging/bitmap.h"
#include "imaging/geometry/preview_geometry.h"
#include "settings/frame_settings.h"

// The automatic saturation: dull hues gain some, loud ones lose some. `preview` must show the frame without
// this correction, or each run would measure the one before it.

/// The saturation of each hue in the frame, in the order of `FrameSettings::sixColorShift`. It gives nothing
/// when the frame has no pixel.
std::optional<std::array<int, 6>> measureSixSectorValues(const Bitmap& preview,
                                                         const PreviewGeometry& geometry,
                                                         const FrameSettings& frame);
