#pragma once

#include <cstdint>
#include <span>

#include "imaging/bitmap.h"
#include "imaging/geometry/frame_outline.h"
#include "imaging/row_source.h"

// Between the line-planar rows of the run's steps and bitmaps of 32 bits.

constexpr std::size_t bitmapChannels = 4;

template <class Byte>
std::span<Byte> pixelsOfSpan(std::span<Byte> row, RowSpan span) {
  return row.subspan(std::size_t(span.first) * bitmapChannels,
                     std::size_t(span.last - span.first) * bitmapChannels);
}

/// Fills `pixels` from the first row of `planes`, which is grey or red, green, blue, beginning at its pixel
/// `first`. Sample is std::uint8_t or std::uint16_t.
template <class Sample>
void packBitmapRow(SourceView<Sample> planes, std::span<std::uint8_t> pixels, int first = 0);
void unpackBitmapRow(std::span<const std::uint8_t> pixels, ImageView<std::uint16_t> planes);

/// Reads all rows, which are grey or red, green, blue. Throws as they do, and `std::bad_alloc`.
Bitmap bitmapOfRows(RowSource& rows);
