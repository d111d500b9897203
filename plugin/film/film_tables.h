#pragma once

#include <cstdint>
#include <span>

#include "film/film_curves.h"
#include "tonal/tone_tables.h"

// Channels are 1 to 3 for red, green and blue, and 0 for their mean.

/// The entries of a table that a curve fills, and its values at their ends.
struct FilmSegment {
  double x0 = 0, x1 = 0, y0 = 0, y1 = 0;
};

/// The outputs are encoded with `gamma`; 0 means none. An unusable curve counts as a straight line.
void evaluateFilmCurve(const FilmCurve& curve, std::span<std::uint16_t> table, const FilmSegment& segment,
                       int channel, double gamma);
/// The same for a mix of the two curves around `exposure`, which runs from 0 to 1.
void buildFilmCurve(const FilmCurveSet& set, double exposure, std::span<std::uint16_t> table,
                    const FilmSegment& segment, int channel, double gamma);

/// Tells whether a channel's range is wide enough to be used; otherwise the whole scale is.
inline bool isUsable(FilmRange range) {
  return range.high * 0.99 > range.low;
}

/// A film, and the encodings between which it converts.
struct FilmConversion {
  const FilmCurveSet* curves = nullptr;  ///< without any, a negative is only inverted
  double sourceGamma = 2.2, activeGamma = 2.2;
};

/// Fills the film's share of the conditions for a frame of a negative. Sources of more than 8 bits go through
/// the curve at once. The others are inverted first; the curve then lies between the shadow and the highlight
/// of the frame's tone curves.
void addFilmConversion(ToneConditions& conditions, const FrameSettings& frame, const FilmConversion& film);
