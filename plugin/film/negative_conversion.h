#pragma once

#include <array>
#include <optional>

#include "film/film_tables.h"
#include "imaging/statistics/preview_measurements.h"

/// The low and the high end of the film in the file's samples: master, red, green, blue.
using FilmParameters = std::array<FilmRange, 4>;
constexpr FilmParameters wholeFilmRange{{{0, 1}, {0, 1}, {0, 1}, {0, 1}}};

/// What the user has chosen for the measurement of films.
struct FilmMeasuring {
  float tolerance = 0.00016f;  ///< this share of the film may lie beyond its measured ends
  int marginPercent = 10;      ///< of the frame that isn't measured
  int greyFilter = 0;          ///< see `measureFilmBase`

  bool operator==(const FilmMeasuring&) const = default;
};

/// A negative on the preview, and how it is converted.
struct Negative {
  const PreviewPictures& pictures;  ///< only the samples count
  FilmMeasuring measuring;
  FilmConversion film;
  bool isHighBit = false;
};

inline bool hasAutomaticExpansion(const FrameSettings& frame) {
  return frame.filmConversionFlag == 0;
}

/// Measures the film inside the frame: its parameters, unless they are set by hand, and then its balance. It
/// answers false, and the frame stays, when the preview doesn't show all of a frame that was measured before.
bool updateNegativeConversion(FrameSettings& frame, const Negative& negative);

/// Tells whether parameters and balance were measured on all of the frame, where it lies now, and for its
/// film. The user has judged the picture by them, and another preview would give slightly different ones.
bool isFilmMeasured(const FrameSettings& frame);
void markFilmMeasured(FrameSettings& frame);
/// The same film has another number. The frame keeps its look, so it isn't measured again.
void renumberFilm(FrameSettings& frame, const FilmChoice& film);

/// The removal of a colour cast, for frames that ask for it: sets the gains that bring the means of the three
/// channels, over what is nearly grey, to the one in the middle. It is quick enough for every step of a drag.
void balanceFilmChannels(FrameSettings& frame, const Negative& negative);

/// Tells whether a channel holds no picture, as with black-and-white film before a yellow lamp. No colours
/// can come of that.
bool lacksAColor(const FrameSettings& frame, const Negative& negative);

/// What the tone tables need to convert the frame.
ToneConditions toneConditionsOf(const FrameSettings& frame, const Negative& negative);
