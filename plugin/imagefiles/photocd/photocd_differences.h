#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "imaging/image_view.h"

/// Adds what a PhotoCD image pack has for a picture that was doubled from the next smaller one. The picture
/// holds interleaved luminance and two chromas; the bytes begin with the code tables and may go on behind the
/// differences. Throws `DataError` when there are no tables; damaged rows are left out.
void addPhotoCdDifferences(ImageView<std::uint8_t> picture, std::span<const std::byte> bytes);
