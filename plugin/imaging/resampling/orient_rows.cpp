/*
 * Copies pixels into another buffer, mirrored along either axis and, if asked, turned clockwise by
 * a quarter; the mirroring applies before the turn. `orientImageRows` picks the unit that moves: a
 * whole pixel if samples are interleaved, a single sample if they are line-planar, one plane after
 * the other. `orientPixels` views both buffers as rows of such units and passes them to `copyRows`
 * or `turnRows`. The two buffers must not overlap, since rows are written while others are still
 * to be read.
 */
#include "imaging/resampling/orient_rows.h"

#include <algorithm>
#include <array>
#include <cassert>

#include "imaging/parallel_rows.h"

namespace {

/// Rows of whole pixels, each a group of samples that stay together.
template <class Sample, std::size_t samples>
struct PixelRows {
  using Pixel = std::array<Sample, samples>;
  Sample* data;
  int rows, width;
  std::ptrdiff_t stride;  ///< samples from one row to the next

  // `stride` counts samples, so it is applied before the cast; an index into the result then moves
  // by whole pixels.
  Pixel* row(int y) const { return reinterpret_cast<Pixel*>(data + y * stride); }
};

template <class Pixels>
void copyRows(const Pixels& source, const Pixels& destination, const OrientationEntry& steps) {
  parallelRows(source.rows, [&](int y) {
    const auto* from = source.row(steps.mirrorY ? source.rows - 1 - y : y);
    if (steps.mirrorX) {
      auto* to = destination.row(y);
      for (int x = 0; x < source.width; ++x) to[x] = from[source.width - 1 - x];
    } else {
      std::copy_n(from, source.width, destination.row(y));
    }
  });
}

/// Each source column becomes a row. Goes square by square, so that both sides stay in the cache.
template <class Pixels>
void turnRows(const Pixels& source, const Pixels& destination, const OrientationEntry& steps) {
  constexpr int side = 64;
  parallelRowGroups(destination.rows, side, [&](int firstRow, int lastRow) {
    for (int left = 0; left < destination.width; left += side) {
      const int right = std::min(left + side, destination.width);
      for (int y = firstRow; y < lastRow; ++y) {
        // A destination row is a source column read from the bottom up: rows 1 2 3 and 4 5 6
        // become 4 1, 5 2 and 6 3. `mirrorX` counts the columns from the right, `mirrorY` reads
        // them from the top.
        const int column = steps.mirrorX ? source.width - 1 - y : y;
        auto* to = destination.row(y);
        for (int x = left; x < right; ++x) {
          to[x] = source.row(steps.mirrorY ? x : source.rows - 1 - x)[column];
        }
      }
    }
  });
}

template <std::size_t samples, class Sample>
void orientPixels(SourceView<Sample> source, ImageView<Sample> destination, const OrientationEntry& steps,
                  int plane = 0) {
  // Both sides get the same type; nothing writes through `from`.
  const PixelRows<Sample, samples> from{
      const_cast<Sample*>(source.data) + std::ptrdiff_t(plane) * source.width, source.rows, source.width,
      source.stride};
  // The planes of a line-planar row lie one behind the other, each as wide as its picture. After a
  // turn the widths differ, so each side needs its own offset.
  const PixelRows<Sample, samples> to{destination.data + std::ptrdiff_t(plane) * destination.width,
                                      destination.rows, destination.width, destination.stride};
  if (steps.turn) {
    turnRows(from, to, steps);
  } else {
    copyRows(from, to, steps);
  }
}

}  // namespace

template <class Sample>
void orientImageRows(SourceView<Sample> source, ImageView<Sample> destination, const OrientationEntry& steps,
                     SampleLayout layout) {
  assert(destination.rows == (steps.turn ? source.width : source.rows));
  assert(destination.width == (steps.turn ? source.rows : source.width));
  if (layout == SampleLayout::linePlanar) {
    for (int plane = 0; plane < source.channels; ++plane) orientPixels<1>(source, destination, steps, plane);
    return;
  }
  switch (source.channels) {
    case 1:
      return orientPixels<1>(source, destination, steps);
    case 3:
      return orientPixels<3>(source, destination, steps);
    case 4:
      return orientPixels<4>(source, destination, steps);
    default:
      assert(!"pixels have 1, 3 or 4 channels");
  }
}

template void orientImageRows(SourceView<std::uint8_t>, ImageView<std::uint8_t>, const OrientationEntry&,
                              SampleLayout);
template void orientImageRows(SourceView<std::uint16_t>, ImageView<std::uint16_t>, const OrientationEntry&,
                              SampleLayout);

Bitmap orientBitmap(const Bitmap& bitmap, const OrientationEntry& steps) {
  // A turn swaps width and height, as the asserts in `orientImageRows` demand. An empty result is
  // returned without touching its pixels.
  Bitmap result = steps.turn ? Bitmap(bitmap.height(), bitmap.width(), bitmap.bitsPerPixel())
                             : Bitmap(bitmap.width(), bitmap.height(), bitmap.bitsPerPixel());
  if (!result.isEmpty()) orientImageRows(bitmap.view(), result.view(), steps, SampleLayout::interleaved);
  return result;
}
