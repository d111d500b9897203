/*
 * Turns rows of 8-bit or 16-bit samples into other forms: bits for line art, pixels with their
 * channels side by side, or colours sent through a 3 by 3 matrix. The templates are defined here,
 * so other sources can link only to the sample types instantiated below. The matrix work runs over
 * the rows in parallel and cuts a row into blocks, which pass through a local buffer so that
 * source and destination may be the same picture.
 */
#include "imaging/sample_kernels.h"

#include <algorithm>
#include <cassert>
#include <limits>

#include "imaging/row_kernel.h"

template <class Sample>
void packLineArt(std::span<const Sample> samples, std::span<std::uint8_t> bits) {
  // 128 for 8 bits and 32768 for 16, so 127 sets a bit and 128 doesn't.
  constexpr Sample half = std::numeric_limits<Sample>::max() / 2 + 1;
  // The loop only sets bits, so old contents have to go first. `bits` needs a byte for every 8
  // samples begun, thus 2 for 9 samples.
  std::ranges::fill(bits, std::uint8_t(0));
  for (std::size_t i = 0; i < samples.size(); ++i) {
    if (samples[i] < half) bits[i / 8] |= std::uint8_t(128 >> (i % 8));
  }
}

template void packLineArt(std::span<const std::uint8_t>, std::span<std::uint8_t>);
template void packLineArt(std::span<const std::uint16_t>, std::span<std::uint8_t>);

/// A loop for each number of channels, which the compiler can vectorise.
template <int channels, class Sample>
BL_ROW_KERNEL static void interleave(const Sample* __restrict planes, std::size_t width,
                                     Sample* __restrict pixels) {
  // `__restrict` promises that the two rows don't overlap, so this can't work in place. With 4
  // channels and a width of 2, planes[5] goes to pixels[6].
  for (std::size_t x = 0; x < width; ++x) {
    for (std::size_t channel = 0; channel < channels; ++channel)
      pixels[x * channels + channel] = planes[channel * width + x];
  }
}

template <class Sample>
void interleavePlanarRow(std::span<const Sample> planes, int channels, std::span<Sample> pixels) {
  // `channels` must not be 0, since the division comes before the switch.
  const std::size_t width = planes.size() / std::size_t(channels);
  switch (channels) {
    case 1:
      return interleave<1>(planes.data(), width, pixels.data());
    case 2:
      return interleave<2>(planes.data(), width, pixels.data());
    case 3:
      return interleave<3>(planes.data(), width, pixels.data());
    case 4:
      return interleave<4>(planes.data(), width, pixels.data());
    default:
      assert(!"a row has 1 to 4 channels");
  }
}

template void interleavePlanarRow(std::span<const std::uint8_t>, int, std::span<std::uint8_t>);
template void interleavePlanarRow(std::span<const std::uint16_t>, int, std::span<std::uint16_t>);

namespace {

constexpr int blockLength = 256;

/// Sends up to `blockLength` pixels through the matrix. `step` leads to the next pixel, the planes to the
/// next channel.
template <class Sample, int step>
BL_ROW_KERNEL void transformBlock(const Matrix3& m, const Sample* in, std::ptrdiff_t inPlane, Sample* out,
                                  std::ptrdiff_t outPlane, int length, double minimum, double maximum) {
  // All three channels are copied before the first result is stored, because a result needs all
  // three and `out` may be `in`.
  double values[3][blockLength];
  for (int channel = 0; channel < 3; ++channel) {
    for (int i = 0; i < length; ++i) values[channel][i] = in[i * step + channel * inPlane];
  }
  for (int channel = 0; channel < 3; ++channel) {
    const double red = m[std::size_t(channel) * 3], green = m[std::size_t(channel) * 3 + 1],
                 blue = m[std::size_t(channel) * 3 + 2];
    for (int i = 0; i < length; ++i) {
      // The 0.5 makes the cut to int round to the nearest. Clamping comes before that cut, so the
      // value fits the sample: 4012.5 gives 4012, and -49999.5 gives the minimum.
      const double sum = red * values[0][i] + green * values[1][i] + blue * values[2][i] + 0.5;
      out[i * step + channel * outPlane] = Sample(int(std::min(std::max(minimum, sum), maximum)));
    }
  }
}

}  // namespace

template <class Sample>
void applyClampedMatrix(const Matrix3& matrix, SourceView<Sample> source, ImageView<Sample> destination,
                        SampleLayout layout, Sample minimum, Sample maximum) {
  const bool planar = layout == SampleLayout::linePlanar;
  const int step = planar ? 1 : source.channels;
  assert(planar || destination.channels == step);
  // The step is a template argument so that the loops have a fixed stride: 1 within a plane, 3 or
  // 4 between interleaved pixels. A fourth channel is never written, so in place it keeps its
  // value.
  const auto transform = step == 1   ? transformBlock<Sample, 1>
                         : step == 3 ? transformBlock<Sample, 3>
                                     : transformBlock<Sample, 4>;
  parallelRows(source.rows, [&](int y) {
    const auto in = source.row(y);
    const auto out = destination.row(y);
    // A row of 600 pixels goes in blocks of 256, 256 and 88. The planes stay a whole width apart,
    // however short the block.
    for (int x = 0; x < source.width; x += blockLength) {
      transform(matrix, &in[std::size_t(x * step)], planar ? source.width : 1, &out[std::size_t(x * step)],
                planar ? destination.width : 1, std::min(blockLength, source.width - x), minimum, maximum);
    }
  });
}

template void applyClampedMatrix(const Matrix3&, SourceView<std::uint8_t>, ImageView<std::uint8_t>,
                                 SampleLayout, std::uint8_t, std::uint8_t);
template void applyClampedMatrix(const Matrix3&, SourceView<std::uint16_t>, ImageView<std::uint16_t>,
                                 SampleLayout, std::uint16_t, std::uint16_t);
