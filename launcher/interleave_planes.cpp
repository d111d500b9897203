/*
 * Turns rows of successive planes into rows of pixels, and shifts Lab chroma into the signed form
 * of the file. Both entry points pick the sample type by depth: 8 takes bytes, any other value
 * 16-bit samples.
 */
#include "launcher/interleave_planes.h"

#include <algorithm>

namespace {

/// A loop for each number of planes, which the compiler can vectorise.
template <int planes, class Sample>
void interleave(const Sample* row, std::size_t width, Sample* pixels) {
  // With width 3 and 2 planes, a0 a1 a2 b0 b1 b2 becomes a0 b0 a1 b1 a2 b2. The two buffers
  // mustn't overlap.
  for (std::size_t x = 0; x < width; ++x) {
    for (std::size_t plane = 0; plane < planes; ++plane) pixels[x * planes + plane] = row[plane * width + x];
  }
}

template <class Sample>
void interleaveSamples(std::span<const std::byte> row, int planes, std::span<std::byte> pixels) {
  const auto* from = reinterpret_cast<const Sample*>(row.data());
  auto* to = reinterpret_cast<Sample*>(pixels.data());
  const std::size_t width = row.size() / sizeof(Sample) / std::size_t(planes);
  // Any other number of planes writes nothing.
  if (planes == 2) interleave<2>(from, width, to);
  if (planes == 3) interleave<3>(from, width, to);
  if (planes == 4) interleave<4>(from, width, to);
}

/// The offset is one less than half the range; readers of these files expect it.
template <class Sample>
void offsetChroma(std::span<std::byte> pixels, int firstPlane, int planes) {
  constexpr Sample offset = Sample(-1) / 2;
  auto* samples = reinterpret_cast<Sample*>(pixels.data());
  const std::size_t count = pixels.size() / sizeof(Sample);
  // Plane 0 is lightness and is skipped: pixels that begin with plane 0 start at index 1, those
  // that begin with plane 1 at index 0.
  for (int plane = std::max(firstPlane, 1) - firstPlane; plane < planes; ++plane) {
    // The subtraction wraps: with 8 bits the offset is 127, so 128 becomes 1 and 0 becomes 129.
    for (std::size_t i = std::size_t(plane); i < count; i += std::size_t(planes))
      samples[i] = Sample(samples[i] - offset);
  }
}

}  // namespace

void interleaveLinePlanes(std::span<const std::byte> row, int planes, int depth,
                          std::span<std::byte> pixels) {
  if (depth == 8) {
    interleaveSamples<std::uint8_t>(row, planes, pixels);
  } else {
    interleaveSamples<std::uint16_t>(row, planes, pixels);
  }
}

void offsetLabChroma(std::span<std::byte> pixels, int firstPlane, int planes, int depth) {
  if (depth == 8) {
    offsetChroma<std::uint8_t>(pixels, firstPlane, planes);
  } else {
    offsetChroma<std::uint16_t>(pixels, firstPlane, planes);
  }
}
