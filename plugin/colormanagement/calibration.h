#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "colormanagement/color_table.h"
#include "imaging/numbers/small_matrix.h"
#include "platform/geometry.h"

/// Reference colours of one patch of a calibration target.
struct It8PatchEntry {
  bool isPresent = false;
  Vector3 xyz{}, lab{};
};

/// What is known about the colours of an image source from a scanned IT8 target. Measured colours are red,
/// green, blue from 0 to 1. As it is made, it changes no colour.
struct It8Calibration {
  static constexpr std::size_t rows = 13, columns = 22;  ///< rows A to L, then the grey steps GS1 to GS22
  template <class Value>
  using Patches = std::array<std::array<Value, columns>, rows>;

  bool isValid = false;
  bool isMeasured = false;  ///< `measured` and `linearised` are filled
  bool hasXyz = false, hasLab = false;
  Patches<It8PatchEntry> reference{};
  Patches<Vector3> measured{}, linearised{};
  It8PatchEntry whiteReference, blackReference;  ///< GS0 and GS23
  Vector3 whiteMeasured{}, blackMeasured{};

  ColorTable<double> grid;

  /// Twelve sectors of a selective colour correction, as in `ColorLayer`.
  std::array<std::int16_t, 72> twelveSectorValues{};
  /// Red, green, blue and wanted level of each grey step, 0 to 255.
  using GreySteps = std::array<std::array<std::int16_t, 4>, columns>;
  GreySteps greySteps = defaultGreySteps();

  static GreySteps defaultGreySteps();
};

/// Reads a calibration file of the user's data folder; `name` may lack the extension. It gives nothing when
/// it is missing or damaged.
std::optional<It8Calibration> loadCalibrationFile(const std::string& name);

/// Points of the curve that makes the greys of a colour (0 to 2) neutral: x from 0 to `count`, y from 0 to
/// `range`. `limitSlope` leaves out the darkest steps.
std::vector<DoublePoint> greyStepCurvePoints(const It8Calibration& calibration, int count, int range,
                                             int color, bool limitSlope);
