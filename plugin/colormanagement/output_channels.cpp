/*
 * Masks, spreads and multiplies channels pixel by pixel through `convertPixels`, which runs rows
 * in parallel, so the lambdas only read what they capture.
 */
#include "colormanagement/output_channels.h"

#include <bit>

#include "colormanagement/pixel_rows.h"

int maskChannels(ImageView<std::uint8_t> rows, unsigned shown) {
  convertPixels(rows, rows, SampleLayout::interleaved, [&](const auto& pixel, const auto&) {
    for (int channel = 0; channel < rows.channels; ++channel) {
      if ((shown >> channel & 1) == 0) pixel[std::size_t(channel)] = 0;
    }
  });
  // Bits beyond the picture's channels don't count: 0xF with three channels gives 3.
  return std::popcount(shown & ((1U << rows.channels) - 1));
}

void expandGreyToRgb8(ImageView<const std::uint8_t> rows, int channel, bool inverted,
                      ImageView<std::uint8_t> rgb) {
  convertPixels(rows, rgb, SampleLayout::interleaved, [&](const auto& in, const auto& out) {
    const std::uint8_t value = in[std::size_t(channel)];
    out[0] = out[1] = out[2] = inverted ? std::uint8_t(255 - value) : value;
  });
}

void multiplyChannels8(ImageView<std::uint8_t> rows, ImageView<const std::uint8_t> other) {
  convertPixels(other, rows, SampleLayout::interleaved, [&](const auto& factor, const auto& pixel) {
    // The product is an int of up to 65025 before the shift returns it to 8 bits: 128 x 128 gives
    // 64.
    for (std::size_t channel = 0; channel < 3; ++channel)
      pixel[channel] = std::uint8_t((pixel[channel] * factor[channel] + 127) >> 8);
  });
}
