#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "calibration/it8_reference.h"
#include "imaging/geometry/quad.h"
#include "imaging/image.h"

// A target lies in a quadrilateral whose corners begin at its own top left, however it is turned or mirrored.
// Places on it count from 0 to 1 across and down.

/// The windows of the patches that are measured: the middle of each.
struct TargetWindow {
  std::size_t row, column;  ///< as in `It8ReferenceData::patches`
  DoubleRect place;
};
std::vector<TargetWindow> targetWindows(TargetKind kind);

/// Rows and columns count from 1, grey steps from 0 to 23.
DoubleRect it8PatchCellRect(TargetKind kind, int column, int row);
DoubleRect it8GreyStepCellRect(int step);
/// The lightest and the darkest grey, by which the user sees which way round the grid lies.
DoubleRect whiteMarkerRect(TargetKind kind);
DoubleRect blackMarkerRect(TargetKind kind);

/// A part of the picture with the values that an input profile gets; line-planar red, green, blue.
struct TargetPicture {
  Image<std::uint16_t> samples;
  DoubleRect area;  ///< inches

  DoublePoint pixelAt(DoublePoint inches) const {
    return {(inches.x - area.x) / area.width * samples.width(),
            (inches.y - area.y) / area.height * samples.rows()};
  }
  /// Maps a place on the target, whose corners are inches, to pixels. It gives nothing when they enclose no
  /// area.
  std::optional<QuadMapping> mappingOf(const Quad& target) const;
};

/// Its values run from 0 to 1.
struct PatchMeasure {
  Vector3 mean{}, variance{};
};
/// Measures the pixels whose middles lie in `window`, raised to `gamma`, if there are any.
std::optional<PatchMeasure> measureRegion(ImageView<const std::uint16_t> samples, const Quad& window,
                                          double gamma = 1);

using PatchMeasures = It8Calibration::Patches<PatchMeasure>;

/// It gives nothing when a window has no pixel. The values are raised to `gamma` first.
std::optional<PatchMeasures> measureTargetPatches(const TargetPicture& picture, const Quad& target,
                                                  TargetKind kind, double gamma = 1);
/// Tells whether the variances of the patches that the reference has stay within these limits.
bool arePatchesEven(const PatchMeasures& measures, const It8ReferenceData& reference, TargetKind kind,
                    double meanLimit, double largestLimit);
