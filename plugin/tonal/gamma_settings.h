#pragma once

#include <algorithm>

/// The gammas that the user has chosen.
struct GammaSettings {
  /// The corrections work in these.
  double print = 2.2, film = 2.2, cameraFile = 2.2;
  /// Files of more than 8 bits have this one, unless they tell their own.
  double deepSamples = 2.2;
  /// Tone tables don't rise steeply from black.
  bool limitsSlope = false;
  /// Frames that are delivered without corrections get the gamma of the others.
  bool changesUnprocessed = false;

  /// It stays within 0.4 to 3, as the options allow.
  double activeFor(bool isFilm, bool isCameraFile) const {
    return std::clamp(isFilm ? film : isCameraFile ? cameraFile : print, 0.4, 3.0);
  }

  bool operator==(const GammaSettings&) const = default;
};
