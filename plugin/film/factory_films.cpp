#include "film/factory_films.h"

#include <cmath>

#include "platform/string_table.h"

namespace {

constexpr int exposureSteps = 9;
constexpr double stopsEitherWay = 3;

/// White gets this many times the light that a film begins to answer to, and that gives a density of 1.
constexpr double whiteExposure = 39, filmGamma = 0.625;
/// The print's tones lie between those of the scene and a curve that is steepest in the middle.
constexpr double printContrast = 0.2;

/// Where the inner points lie, as the eye sees the scene. They stand closer in the toe and the shoulder.
constexpr double sceneTones[] = {0.06, 0.13, 0.22, 0.33, 0.45, 0.57, 0.69, 0.8, 0.89, 0.95, 0.985};
constexpr double toneGamma = 2.2;

/// Tells how much of the light a layer holds back that its clearest part lets through.
double absorbed(double sceneLight) {
  return 1 - std::pow(1 + whiteExposure * sceneLight, -filmGamma);
}

double printedTone(double tone) {
  return std::lerp(tone, tone * tone * (3 - 2 * tone), printContrast);
}

FilmCurveSet modelFilm() {
  FilmCurveSet set;
  for (int step = 0; step < exposureSteps; ++step) {
    const double brighter =
        std::exp2(std::lerp(-stopsEitherWay, stopsEitherWay, step / (exposureSteps - 1.0)));
    FilmCurve& curve = set.emplace_back(makeLinearFilmCurve(2));
    for (const double tone : sceneTones) {
      // The brighter print of a light x is kx / (1 + (k - 1)x), so that white stays white.
      const double light = std::pow(tone, toneGamma),
                   sceneLight = light / (brighter - (brighter - 1) * light);
      const DoublePoint point{absorbed(sceneLight) / absorbed(1), std::pow(printedTone(tone), toneGamma)};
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
