#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "imaging/image_view.h"
#include "imaging/numbers/small_matrix.h"
#include "imaging/parallel_rows.h"

// Operations on rows of samples. Sample is std::uint8_t or std::uint16_t.

/// A bit for each sample, most significant first, set where the sample lies below half scale. Bits behind the
/// last sample are 0.
template <class Sample>
void packLineArt(std::span<const Sample> samples, std::span<std::uint8_t> bits);

/// Sends the first three channels of every pixel through a matrix, rounds, and clamps to the range. Works in
/// place too.
template <class Sample>
void applyClampedMatrix(const Matrix3& matrix, SourceView<Sample> source, ImageView<Sample> destination,
                        SampleLayout layout, Sample minimum = 0, Sample maximum = Sample(-1));

/// Puts the 1 to 4 channels of line-planar rows side by side, as hosts and files want them.
template <class Sample>
void interleavePlanarRow(std::span<const Sample> planes, int channels, std::span<Sample> pixels);
template <class Sample>
void interleavePlanarRows(SourceView<Sample> planar, ImageView<Sample> interleaved) {
  parallelRows(planar.rows, [&](int y) {
    interleavePlanarRow<Sample>(planar.row(y), planar.channels, interleaved.row(y));
  });
}

/// Reduces line-planar rows of three channels to one: `channel` 1, 2 or 3 itself, or for 0 what
/// `greyValue(red, green, blue)` makes of the pixel.
template <class Sample, class GreyValue>
void extractChannelMask(SourceView<Sample> source, ImageView<Sample> destination, int channel,
                        const GreyValue& greyValue) {
  parallelRows(source.rows, [&](int y) {
    const auto out = destination.row(y);
    const auto first = source.plane(y, channel > 0 ? channel - 1 : 0);
    if (channel > 0) {
      std::copy(first.begin(), first.end(), out.begin());
      return;
    }
    const auto second = source.plane(y, 1), third = source.plane(y, 2);
    for (std::size_t x = 0; x < first.size(); ++x) out[x] = Sample(greyValue(first[x], second[x], third[x]));
  });
}
