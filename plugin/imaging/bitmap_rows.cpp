/*
 * Turns planar rows of samples into interleaved rows of a 32-bit bitmap, and back. Packing narrows
 * the samples to 8 bits and sets alpha to 255, while unpacking widens them to 16 bits and skips
 * alpha. A whole row source goes through the same packing, band by band, into a new bitmap.
 */
#include "imaging/bitmap_rows.h"

#include <new>

#include "imaging/row_kernel.h"
#include "imaging/sample_depth.h"

namespace {

template <class Sample>
std::uint8_t toByte(Sample sample) {
  if constexpr (sizeof(Sample) == 1)
    return sample;
  else
    return toDepth<std::uint8_t>(sample);
}

template <class Sample>
BL_ROW_KERNEL void packPixels(const Sample* red, const Sample* green, const Sample* blue, std::size_t count,
                              std::uint8_t* __restrict pixels) {
  for (std::size_t x = 0; x < count; ++x) {
    pixels[4 * x] = toByte(red[x]);
    pixels[4 * x + 1] = toByte(green[x]);
    pixels[4 * x + 2] = toByte(blue[x]);
    pixels[4 * x + 3] = 255;
  }
}

BL_ROW_KERNEL void unpackPixels(const std::uint8_t* pixels, std::size_t count, std::uint16_t* __restrict red,
                                std::uint16_t* __restrict green, std::uint16_t* __restrict blue) {
  for (std::size_t x = 0; x < count; ++x) {
    // The factor 257 spreads a byte over the full 16-bit range: 255 becomes 65535 and 128 becomes
    // 32896.
    red[x] = std::uint16_t(pixels[4 * x] * 257);
    green[x] = std::uint16_t(pixels[4 * x + 1] * 257);
    blue[x] = std::uint16_t(pixels[4 * x + 2] * 257);
  }
}

}  // namespace

template <class Sample>
void packBitmapRow(SourceView<Sample> planes, std::span<std::uint8_t> pixels, int first) {
  // A grey source lends its one plane to red, green and blue, so the three inputs may be the same
  // memory. Only the output must not overlap them.
  const auto plane = [&](int channel) {
    return planes.plane(0, planes.channels == 1 ? 0 : channel).data() + first;
  };
  // The length of the output sets the count, so the planes need at least `first` plus that many
  // samples.
  packPixels(plane(0), plane(1), plane(2), pixels.size() / bitmapChannels, pixels.data());
}

template void packBitmapRow<std::uint8_t>(SourceView<std::uint8_t>, std::span<std::uint8_t>, int);
template void packBitmapRow<std::uint16_t>(SourceView<std::uint16_t>, std::span<std::uint8_t>, int);

void unpackBitmapRow(std::span<const std::uint8_t> pixels, ImageView<std::uint16_t> planes) {
  unpackPixels(pixels.data(), pixels.size() / bitmapChannels, planes.plane(0, 0).data(),
               planes.plane(0, 1).data(), planes.plane(0, 2).data());
}

Bitmap bitmapOfRows(RowSource& rows) {
  Bitmap bitmap(rows.format().width, rows.format().height, 32);
  // The constructor reports failure by staying empty, so a source without width or height ends
  // here too.
  if (bitmap.isEmpty()) throw std::bad_alloc();
  forEachBand(rows, [&]<class Sample>(ImageView<Sample> band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) packBitmapRow<Sample>(band.band(y, 1), bitmap.row(firstRow + y));
  });
  return bitmap;
}
