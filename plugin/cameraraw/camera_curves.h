#pragma once

#include <cstdint>
#include <span>

/// The base curve of camera files, on values that are encoded with a gamma and lie below `levels`: it lifts
/// the middle tones and adds contrast.
void contrastCurve16(std::span<std::uint16_t> values, int levels);

/// Gives a gamma table of 16 bits the base curve.
inline void applyCameraGammaAdjust(std::span<std::uint16_t> table) {
  contrastCurve16(table, 65536);
}

/// Exposure and white balance, both from -1 to 1, for pictures that aren't camera files. Black and white
/// stay, and nothing clips. The table has as many levels as entries; channels 1 to 3 are red, green and blue.
void applyCameraToneCurve(double balance, std::span<std::uint16_t> table, int channel, double exposure);
