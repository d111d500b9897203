#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

/// Turns a row in which the planes follow one another into pixels. There may be 2 to 4 planes of 8 or 16 bits
/// per sample.
void interleaveLinePlanes(std::span<const std::byte> row, int planes, int depth, std::span<std::byte> pixels);

/// Moves the chroma of Lab pixels from the host's range, which has its zero in the middle, to the file's,
/// which is signed. The pixels have `planes` samples, beginning with `firstPlane`.
void offsetLabChroma(std::span<std::byte> pixels, int firstPlane, int planes, int depth);
