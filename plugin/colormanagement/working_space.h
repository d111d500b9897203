#pragma once

#include <array>
#include <optional>
#include <vector>

#include "colormanagement/profiles/color_profile.h"
#include "imaging/numbers/small_matrix.h"
#include "interfaces/acquire.h"

struct Chromaticity {
  double x = 0, y = 0;
  bool operator==(const Chromaticity&) const = default;
};

/// The RGB space that pictures are corrected in.
struct WorkingSpace {
  double gamma = 1.8;
  Chromaticity red{0.625, 0.34}, green{0.28, 0.595}, blue{0.155, 0.07}, white{0.3127, 0.329};
  /// Linear values of red, green and blue at even steps, rising; empty when `gamma` says all.
  std::array<std::vector<float>, 3> curves{};

  /// A sample of a channel to its linear value, and back; all from 0 to 1.
  double decode(std::size_t channel, double sample) const;
  double encode(std::size_t channel, double linear) const;

  bool operator==(const WorkingSpace&) const = default;
};

/// Linear RGB to XYZ, with the white's x, y and z as XYZ of white. It gives nothing when the colours don't
/// span a space.
std::optional<Matrix3> computeWorkingMatrix(const WorkingSpace& space);

/// Takes the working profile, else the host's description of its monitor, else the default.
WorkingSpace setupWorkingSpace(const CblIcmProfile& workingProfile, const HostMonitor& monitor = {});
/// It gives nothing when the profile doesn't describe an RGB space.
std::optional<WorkingSpace> readWorkingSpaceFromProfile(const CblIcmProfile& profile);
/// It gives nothing when the host doesn't say anything, or nonsense.
std::optional<WorkingSpace> readWorkingSpaceFromHostMonitor(const HostMonitor& monitor);
