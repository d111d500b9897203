#pragma once

#include <array>

#include "sharpen/sharpen_settings.h"

/// A line-planar row between the three above and the three below it.
template <class Sample>
using RowsAround = std::array<const Sample*, 7>;

/// Sharpens one row by what differs from its surroundings. With three channels their sum decides, and all of
/// them change alike. The outermost columns stay as they are.
template <class Sample>
void sharpenRow(const RowsAround<Sample>& rows, int width, int channels, const SharpenSettings& settings,
                Sample* out);
