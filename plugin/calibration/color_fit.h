#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "colormanagement/profiles/profile_writer.h"
#include "imaging/numbers/polynomial_fit.h"
#include "imaging/numbers/small_matrix.h"

/// What a device answers to a colour: red, green, blue and XYZ, all from 0 to 1.
struct ColorSample {
  Vector3 device, xyz;
};

/// Leads from a device's red, green and blue to XYZ, by three polynomials.
class ColorModel {
 public:
  /// It gives nothing when the samples don't determine it, as those of a blank scan.
  static std::optional<ColorModel> fitColorModels(std::span<const ColorSample> samples, int highestDegree);

  Vector3 operator()(const Vector3& device) const;
  /// The device's colour for `xyz`, searched from `start`; that itself when the search fails.
  Vector3 invert(const Vector3& xyz, const Vector3& start) const;

 private:
  std::vector<PolynomialModel> polynomials_;
};

Vector3 labOfXyz(const Vector3& xyz);
double fitMeanDeltaE(const ColorModel& model, std::span<const ColorSample> samples);

struct GridOptions {
  double gamma = 2.2;  ///< of the grid's axes; its colours fade to black by it
  /// The models take linear values, greys stay exactly neutral, and the grid holds L*a*b*.
  bool isCameraGrid = false;
};

/// Beyond the target's colours the exact model may swing wildly: where `calm` disagrees with it about a
/// strong colour, that takes over.
MeasuredGrid fillCalibrationGrid(const ColorModel& exact, const ColorModel& calm, const GridOptions& options);
