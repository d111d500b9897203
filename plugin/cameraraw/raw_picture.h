#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "imaging/numbers/small_matrix.h"

/// What red and blue are multiplied by, against green, to make a light white.
struct BalanceGains {
  double red = 1, blue = 1;
  bool operator==(const BalanceGains&) const = default;
};

/// What a camera file says about itself.
struct RawCameraRecord {
  std::string make, model, secondModel;
  int width = 0, height = 0;  ///< of the decoded picture, unturned
  int orientation = 1;        ///< as the EXIF tag counts
  double iso = 0;

  bool hasValidCameraProfile = false;  ///< the file has a colour matrix
  /// It leads from balanced camera colours to linear sRGB.
  Matrix3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
  BalanceGains daylight;  ///< the balance that `matrix` is made for
  BalanceGains asShot;
  bool hasAsShot = false;
  /// The part of full scale where the sensor clips. Only decoding finds a lower one than 1.
  double whiteLevel = 1;
  bool isDamaged = false;  ///< Decoding has met data that can't be right, and has gone on.

  bool operator==(const RawCameraRecord&) const = default;
};

enum class BalanceKind : std::int32_t { asShot, measured, byHand };

/// How the user wants a camera file developed. It belongs to the picture and is stored byte for byte.
struct RawDevelopmentSettings {
  static constexpr double mostExposure = 3, lowestTemperature = 2000, highestTemperature = 15000,
                          lowestTint = 0.5, highestTint = 2, lowestGain = 0.001, highestGain = 1000;

  std::int32_t version = 1;
  BalanceKind balance = BalanceKind::asShot;
  double exposure = 0;  ///< stops
  /// The gains count; these two only show them.
  double temperature = 6500, tint = 1;
  BalanceGains gains;
  std::array<std::uint8_t, 32> reserved{};

  bool operator==(const RawDevelopmentSettings&) const = default;
};
static_assert(sizeof(RawDevelopmentSettings) == 80);

/// Where decoded files are kept.
struct RawCachePlace {
  std::string albumRoot{};  ///< empty: among the program's data
  int megabytes = 1000;
  bool operator==(const RawCachePlace&) const = default;
};

/// All that the road needs of a camera file besides its pixels.
struct RawPicture {
  RawCameraRecord camera;
  RawDevelopmentSettings development;
  RawCachePlace cache;
};
