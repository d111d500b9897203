#include "film/factory_films.h"

#include <cmath>

#include "platform/string_table.h"

namespace {

constexpr int exposureSteps = 9;
constexpr double stopsEitherWay = 3;

// Exposures are decimal logarithms, counted from the deepest shadow of the picture.

constexpr double sceneRange = 1.9, filmGamma = 0.6;
/// The exposure that the paper prints with half of its white, and its contrast in the shadows.
constexpr double paperMiddle = 1.45, paperContrast = 1.35;

/// Where the inner points lie, as the eye sees the print. They stand closer in the toe and the shoulder.
constexpr double printTones[] = {0.06, 0.13, 0.22, 0.33, 0.45, 0.57, 0.69, 0.8, 0.89, 0.95, 0.985};
constexpr double toneGamma = 2.2;

/// The exposure that comes out as `tone` when the print runs from black to white.
double exposureOfTone(double tone, double middle) {
  const auto printed = [middle](double exposure) {
    return std::pow(1 + std::pow(10, paperContrast * (middle - exposure)), -1 / toneGamma);
  };
  const double light = std::pow(std::lerp(printed(0), printed(sceneRange), tone), toneGamma);
  return middle - std::log10(1 / light - 1) / paperContrast;
}

/// Tells how much of the light a layer holds back that its clearest part lets through.
double absorbed(double exposure) {
  return 1 - std::pow(10, -filmGamma * exposure);
}

FilmCurveSet modelFilm() {
  FilmCurveSet set;
  for (int step = 0; step < exposureSteps; ++step) {
    const double stops = std::lerp(-stopsEitherWay, stopsEitherWay, step / (exposureSteps - 1.0));
    FilmCurve& curve = set.emplace_back(makeLinearFilmCurve(2));
    for (const double tone : printTones) {
      const double exposure = exposureOfTone(tone, paperMiddle - stops * std::log10(2.0));
      const DoublePoint point{absorbed(exposure) / absorbed(sceneRange), std::pow(tone, toneGamma)};
      insertFilmCurvePoint(curve, {point, point, point});
    }
  }
  return set;
}

FilmCurveSet linearFilm() {
  FilmCurve curve = makeLinearFilmCurve(3);
  curve[1].fill({16448, 8256});
  return {curve};
}

}  // namespace

const std::vector<FactoryFilm>& factoryFilms() {
  static const std::vector<FactoryFilm> films{
      {standardFilmId, "<Standard>", modelFilm()},
      {linearFilmId, "<Linear>", linearFilm()},
      {monochromeFilmId, stringText(Text::monochromeFilm), modelFilm()}};
  return films;
}

bool comesFromFilmModel(const FilmCurveSet& set) {
  // Measured profiles have three curves, and editing never changes the number.
  return set.size() == exposureSteps;
}
