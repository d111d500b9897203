#pragma once

#include <vector>

#include "qtdialogs/profiling/color/appearance_model.h"
#include "qtdialogs/profiling/interpolator/multigrid_fit.h"
#include "qtdialogs/profiling/interpolator/reverse_lookup.h"

/// Each point has the RGB of a patch as its input, and its L*a*b* as its output.
using PrinterSamples = std::vector<FitPoint<3>>;

constexpr std::size_t profileGridPoints = 25;

/// What a printer makes of RGB on its paper, as it was measured.
struct MeasuredPrinter {
  /// Throws `NoGamut` when the paper has no white.
  MeasuredPrinter(const PrinterSamples& samples, const StepProgress& progress);

  /// Tells how a colour looks on this paper; `relative` is L*a*b* in which the paper is white.
  Vector3 appearanceOf(const Vector3& relative) const;
  Vector3 relativeOf(const Vector3& jab) const;

  CblDataInterpolator<3> rgbToLab;
  Vector3 whiteXyz, blackXyz;
  Matrix3 toPaper, fromPaper;  ///< adapt from the white of the connection space, and to it
  CblAppearanceModel appearance;
};

/// Fits RGB to L*a*b* in which the paper is exactly white.
CblDataInterpolator<3> fitRelativeColors(PrinterSamples samples, const MeasuredPrinter& printer,
                                         const StepProgress& progress);
/// Fits RGB to J, a, b.
CblDataInterpolator<3> fitAppearance(PrinterSamples samples, const MeasuredPrinter& printer,
                                     const StepProgress& progress);

/// Finds the RGB that prints a colour, or the printable colour that looks most like it.
class InversePrinter {
 public:
  InversePrinter(const MeasuredPrinter& printer, const CblDataInterpolator<3>& relativeColors,
                 const CblDataInterpolator<3>& appearance);

  Vector3 rgbFor(const Vector3& relative) const;

 private:
  const MeasuredPrinter& printer_;
  ReverseLookup byColor_, byAppearance_;
};
