#pragma once

#include <cstdint>

// The numbers are stored.

/// How pictures get into the working colour space.
enum class InputMatching : std::int16_t { none = 1, profile = 2, calibration = 3, embeddedProfile = 4 };

/// How pictures get from the working colour space to the screen.
enum class MonitorMatching : std::int8_t { none = 0, profile = 1, host = 2 };

/// What colour frames are delivered as.
enum class OutputColor : std::int16_t {
  rgb = 1,
  profile = 2,     ///< whatever the output profile describes
  colorBlind = 3,  ///< CMYK through a table of the older kind
  lab = 4,
  cmyk = 5,  ///< through the chosen separation
};
