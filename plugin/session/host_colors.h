#pragma once

#include <array>
#include <optional>

#include "imaging/bitmap.h"
#include "session/host_facts.h"

// Colours as the host would name them, so that readings agree with its own. Without its services plain
// arithmetic answers.

struct HslReading {
  int hue = 0;                        ///< degrees
  int saturation = 0, lightness = 0;  ///< percent
  bool operator==(const HslReading&) const = default;
};
HslReading hostHueScale(const HostFacts& host, RgbColor color);

struct HostInks {
  std::array<std::uint8_t, 4> inks{};  ///< cyan, magenta, yellow, black; 255 is full ink
  bool isOutOfGamut = false;
};
HostInks hostRgbToCmyk(const HostFacts& host, RgbColor color);
RgbColor hostCmykToRgb(const HostFacts& host, const std::array<std::uint8_t, 4>& inks);

/// The host's own picker; nothing when it has none or the user cancels.
std::optional<RgbColor> pickHostColor(const HostFacts& host, RgbColor color);

struct ChromaHue {
  int chroma = 0, hue = 0;  ///< the hue in degrees, 0 to 359
  bool operator==(const ChromaHue&) const = default;
};
ChromaHue labToChromaHue(int a, int b);
