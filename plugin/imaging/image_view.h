#pragma once

#include <cassert>
#include <cstddef>
#include <span>
#include <type_traits>

/// How the channels of a row lie in memory.
enum class SampleLayout {
  interleaved,  ///< pixel after pixel
  linePlanar,   ///< all samples of the first channel, then all of the next
};

/// Rows of samples that belong to somebody else. A row holds `width` pixels of `channels` samples each, pixel
/// after pixel (interleaved) or one channel after the other (line-planar); the operation that takes the view
/// says which.
template <class Sample>
struct ImageView {
  Sample* data = nullptr;
  int rows = 0;
  int width = 0;
  int channels = 1;
  std::ptrdiff_t stride = 0;  ///< samples from one row to the next

  ImageView() = default;
  ImageView(Sample* first, int rowCount, int pixels, int channelCount, std::ptrdiff_t rowStride = 0)
      : data(first),
        rows(rowCount),
        width(pixels),
        channels(channelCount),
        stride(rowStride != 0 ? rowStride : std::ptrdiff_t(pixels) * channelCount) {}

  /// A view that may write serves wherever one that only reads is wanted.
  operator ImageView<const Sample>() const requires(!std::is_const_v<Sample>) {
    return {data, rows, width, channels, stride};
  }

  std::size_t rowSamples() const { return std::size_t(width) * std::size_t(channels); }

  std::span<Sample> row(int y) const {
    assert(y >= 0 && y < rows);
    return {data + y * stride, rowSamples()};
  }

  /// One channel of a line-planar row.
  std::span<Sample> plane(int y, int channel) const {
    assert(channel >= 0 && channel < channels);
    return row(y).subspan(std::size_t(channel) * std::size_t(width), std::size_t(width));
  }

  /// The samples of one interleaved pixel.
  std::span<Sample> pixel(int x, int y) const {
    assert(x >= 0 && x < width);
    return row(y).subspan(std::size_t(x) * std::size_t(channels), std::size_t(channels));
  }

  ImageView band(int firstRow, int rowCount) const {
    assert(firstRow >= 0 && rowCount >= 0 && firstRow + rowCount <= rows);
    return {data + firstRow * stride, rowCount, width, channels, stride};
  }
};

/// Finds the samples of pixels in a row of either layout.
struct SamplePlaces {
  template <class Sample>
  SamplePlaces(const ImageView<Sample>& rows, SampleLayout layout)
      : pixelStep(layout == SampleLayout::interleaved ? std::size_t(rows.channels) : 1),
        channelStep(layout == SampleLayout::interleaved ? 1 : std::size_t(rows.width)) {}

  std::size_t operator()(int x, int channel) const {
    return std::size_t(x) * pixelStep + std::size_t(channel) * channelStep;
  }

  std::size_t pixelStep, channelStep;
};

/// A parameter that is only read: takes views of samples that may be written as well.
template <class Sample>
using SourceView = std::type_identity_t<ImageView<const Sample>>;
