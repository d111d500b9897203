/*
 * Fits models of a printer to its measured samples, and searches them backwards for the RGB that
 * prints a colour. `MeasuredPrinter` must be made first, because its white point converts the
 * samples for `fitRelativeColors` and `fitAppearance`. `InversePrinter` then looks colours up in
 * these two fits: the relative one answers within the gamut, and the appearance takes over outside
 * it.
 */
#include "qtdialogs/profiling/printer_model.h"

#include <algorithm>

#include "qtdialogs/profiling/gamut/gamut_surface.h"

namespace {

constexpr Vector3 bareRgb{1, 1, 1}, middleRgb{0.5, 0.5, 0.5};
constexpr FitSettings<3> printerFit{.inputs = {{0, 0, 0}, bareRgb},
                                    .outputs = {{0, -128, -128}, {100.390625, 128, 128}},
                                    .nodesPerSide = profileGridPoints,
                                    .smoothing = 1,
                                    .noise = {0.0005, 0.0003, 0.0003}};

Vector3 whiteOfFit(const CblDataInterpolator<3>& rgbToLab) {
  const Vector3 white = labToXyz(rgbToLab.interpolate(bareRgb));
  // The test also refuses a NaN. Adaptation from this white divides by its cone responses, which
  // mustn't be close to zero.
  if (!std::ranges::all_of(white, [](double part) { return part > 0.01; })) throw NoGamut();
  return white;
}

}  // namespace

// Each member needs earlier ones: the fit gives the white, and the white gives the matrices and
// the appearance. Their declarations must keep this order.
MeasuredPrinter::MeasuredPrinter(const PrinterSamples& samples, const StepProgress& progress)
    : rgbToLab(fitWeighted(samples, printerFit, progress)),
      whiteXyz(whiteOfFit(rgbToLab)),
      blackXyz(labToXyz(rgbToLab.interpolate({0, 0, 0}))),
      toPaper(bradfordAdaptation(connectionWhite, whiteXyz)),
      fromPaper(bradfordAdaptation(whiteXyz, connectionWhite)),
      appearance(whiteXyz) {}

Vector3 MeasuredPrinter::appearanceOf(const Vector3& relative) const {
  return appearance.toJab(multiplyMatrix3Vector(toPaper, labToXyz(relative)));
}

// Takes the steps of `appearanceOf` backwards, with `fromPaper` in the place of `toPaper`.
Vector3 MeasuredPrinter::relativeOf(const Vector3& jab) const {
  return xyzToLab(multiplyMatrix3Vector(fromPaper, appearance.fromJab(jab)));
}

CblDataInterpolator<3> fitRelativeColors(PrinterSamples samples, const MeasuredPrinter& printer,
                                         const StepProgress& progress) {
  for (FitPoint<3>& sample : samples) sample.output = adaptLab(printer.fromPaper, sample.output);
  CblDataInterpolator<3> fitted = fitWeighted(samples, printerFit, progress);
  // A smoothed fit may miss the white of the samples a little. Adapting all its values by the
  // white that it does give puts bare paper on `connectionWhite`.
  const Matrix3 ontoWhite = bradfordAdaptation(whiteOfFit(fitted), connectionWhite);
  fitted.resetValues([&](const Vector3& lab, auto) { return adaptLab(ontoWhite, lab); });
  return fitted;
}

CblDataInterpolator<3> fitAppearance(PrinterSamples samples, const MeasuredPrinter& printer,
                                     const StepProgress& progress) {
  // The samples stay unadapted here, since `appearance` was made for the white of the paper.
  for (FitPoint<3>& sample : samples) sample.output = printer.appearance.labToJab(sample.output);
  return fitWeighted(samples, printerFit, progress);
}

InversePrinter::InversePrinter(const MeasuredPrinter& printer, const CblDataInterpolator<3>& relativeColors,
                               const CblDataInterpolator<3>& appearance)
    : printer_(printer),
      byColor_(relativeColors, printerFit.outputs),
      byAppearance_(appearance, printerFit.outputs) {}

Vector3 InversePrinter::rgbFor(const Vector3& relative) const {
  // More than one RGB can give the same colour where the fit folds over itself. Of up to four, the
  // one closest to middle grey is taken.
  const std::vector<Vector3> exact = byColor_.exactInputs(relative, 4);
  if (!exact.empty())
    return std::ranges::min(exact, {},
                            [](const Vector3& rgb) { return vec3DistanceSquared(rgb, middleRgb); });

  const auto clipped = byColor_.nearestOnFaces(relative);
  // Without any nearest point, as for a colour that isn't finite, the answer is all zeros.
  if (!clipped) return {};
  const auto alike = byAppearance_.nearestOrExact(printer_.appearanceOf(relative));
  if (!alike) return clipped->input;
  // The two fits differ by a little, so the one takes over from the other within a margin around the gamut.
  constexpr double margin = 4;
  // The distance is measured in the appearance fit. At 1 the share is 0.25 before easing, and from
  // 4 on it no longer grows.
  return vec3Lerp(clipped->input, alike->input, easeInAndOut(std::min(alike->distance / margin, 1.0)));
}
