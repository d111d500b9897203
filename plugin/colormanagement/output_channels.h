#pragma once

#include <cstdint>

#include "imaging/image_view.h"

// The preview can show single channels of the output, red, green, blue or inks. All rows are interleaved.

/// Sets the channels whose bit in `shown` is clear to 0, bit 0 for the first one, and returns the number of
/// the others.
int maskChannels(ImageView<std::uint8_t> rows, unsigned shown);
/// One channel as grey in red, green and blue; `inverted` for inks.
void expandGreyToRgb8(ImageView<const std::uint8_t> rows, int channel, bool inverted,
                      ImageView<std::uint8_t> rgb);
/// Lays two pictures over each other like slides; the result goes to the first.
void multiplyChannels8(ImageView<std::uint8_t> rows, ImageView<const std::uint8_t> other);
