#pragma once

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/geometry.h"

// A film profile says how a negative turns into a positive. Inputs run from the clearest part of the picture
// to the densest, in even steps of the light that passes; outputs are the light of the positive.

struct FilmLevels {
  std::int16_t input = 0, output = 0;
  bool operator==(const FilmLevels&) const = default;
};

/// Red, green, blue.
using FilmCurvePoint = std::array<FilmLevels, 3>;
/// A curve has at least two points. The first and the last are fixed, and the last holds the full scale of
/// the others.
using FilmCurve = std::vector<FilmCurvePoint>;
/// One to nine curves, from the darkest positive to the brightest.
using FilmCurveSet = std::vector<FilmCurve>;

constexpr int fullFilmLevel = 32767;

/// Which profile a frame uses.
struct FilmChoice {
  std::string source;  ///< type code of an entry of the catalogue
  int id = 0;
  auto operator<=>(const FilmChoice&) const = default;
};
using FilmProfiles = std::map<FilmChoice, FilmCurveSet>;

/// The data of a record; nothing unless every count fits its size.
std::optional<FilmCurveSet> readFilmCurveSet(std::span<const std::byte> record);
std::vector<std::byte> filmCurveSetRecord(const FilmCurveSet& set);

/// Tells whether all levels of the last point are above 0, as the functions below need.
bool hasFullScale(const FilmCurve& curve);
/// Input and output from 0 to 1. Colours are 0 to 2.
DoublePoint normalizedPoint(const FilmCurve& curve, int index, int color);
void setNormalizedPoint(FilmCurve& curve, int index, int color, DoublePoint point);

FilmCurve makeLinearFilmCurve(int points);
/// Each colour's point goes where its input belongs, and always between the ends.
void insertFilmCurvePoint(FilmCurve& curve, const std::array<DoublePoint, 3>& point);
/// The nearest inner point, if there is one.
void removeFilmCurvePoint(FilmCurve& curve, int index);
