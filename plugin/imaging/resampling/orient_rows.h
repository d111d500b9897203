#pragma once

#include <cstdint>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"
#include "imaging/image_view.h"

/// Writes rows mirrored and turned into another buffer. Sample is std::uint8_t or std::uint16_t, with 1, 3 or
/// 4 channels. With a turn, `destination` has as many rows as `source` has pixels in a row, and the other way
/// round.
template <class Sample>
void orientImageRows(SourceView<Sample> source, ImageView<Sample> destination, const OrientationEntry& steps,
                     SampleLayout layout);

Bitmap orientBitmap(const Bitmap& bitmap, const OrientationEntry& steps);
