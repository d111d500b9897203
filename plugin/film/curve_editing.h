#pragma once

#include "film/expansion.h"
#include "film/film_curves.h"

// What the user does to the curves of a film. Channels are 1 to 3, and 0 for all. Curves without a full scale
// stay as they are.

/// Outputs are drawn with this gamma.
constexpr double filmDisplayGamma = 2;
constexpr int mostFilmCurvePoints = 22;

/// The curve that is edited at this exposure.
int selectCurveForExposure(const FilmCurveSet& set, double exposure);

/// Where a point is drawn, from 0 to 1.
DoublePoint displayedPoint(const FilmCurve& curve, int index, int channel);

/// The curve with an inner point drawn at `place`. With `bends` the other points follow along a parabola;
/// otherwise the point stays between its neighbours.
FilmCurve dragCurvePoint(const FilmCurve& curve, int index, int channel, DoublePoint place, bool bends);

/// Adds a point behind `segment` to every curve, at these parts of the drawn way to the next. It answers
/// false when a curve has no room.
bool insertPointInAllCurves(FilmCurveSet& set, int segment, DoublePoint parts);
/// One inner point always stays.
void deletePointInAllCurves(FilmCurveSet& set, int index);
void smoothFilmCurve(FilmCurve& curve);

/// The light that the film makes of a sample of the negative, before the frame's own tone curves.
FilmColor referenceOutputValues(const Rgb16& sample, const FrameSettings& frame, const Negative& negative);
/// Bends the curves around the frame's exposure until the sample gives `target`.
FilmCurveSet pullCurvesTowardTarget(const Rgb16& sample, const FilmColor& target, const FrameSettings& frame,
                                    Negative negative);
