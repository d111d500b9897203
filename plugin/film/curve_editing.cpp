#include "film/curve_editing.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "film/film_catalogue.h"

namespace {

std::vector<int> colorsOf(int channel) {
  return channel == 0 ? std::vector{0, 1, 2} : std::vector{channel - 1};
}

int lastPointOf(const FilmCurve& curve) {
  return int(curve.size()) - 1;
}

DoublePoint meanPoint(const FilmCurve& curve, int index, int channel) {
  const std::vector colors = colorsOf(channel);
  DoublePoint mean;
  for (const int color : colors) {
    const DoublePoint point = normalizedPoint(curve, index, color);
    mean.x += point.x / double(colors.size()), mean.y += point.y / double(colors.size());
  }
  return mean;
}

struct Limits {
  double lowest, highest;
};

/// Tells how far the input of a point may move.
Limits roomToMove(const FilmCurve& curve, int index, int channel, bool bends) {
  constexpr double bendShare = 0.9, neighbourGap = 0.02;
  Limits room{-1, 1};
  for (const int color : colorsOf(channel)) {
    const auto input = [&](int point) { return normalizedPoint(curve, point, color).x; };
    const double own = input(index);
    room.lowest = std::max(room.lowest, bends ? -bendShare * own : input(index - 1) - own);
    room.highest = std::min(room.highest, bends ? bendShare * (1 - own) : input(index + 1) - own);
  }
  if (room.highest <= room.lowest) return {0, 0};
  const double gap = bends ? 0 : neighbourGap * (room.highest - room.lowest);
  return {room.lowest + gap, room.highest - gap};
}

/// Follows the parabola that keeps 0 and 1 and takes `from` to `to`.
double bent(double value, double from, double to) {
  return from > 0 && from < 1 ? value + (to - from) / ((1 - from) * from) * value * (1 - value) : value;
}

/// A strong bend folds the parabola over, and a curve can't run backwards.
void keepInputsRising(FilmCurve& curve, int fixed, int color) {
  const auto input = [&](int index) -> std::int16_t& { return curve[index][color].input; };
  for (int i = fixed - 1; i > 0; --i) input(i) = std::min(input(i), input(i + 1));
  for (int i = fixed + 1; i < lastPointOf(curve); ++i) input(i) = std::max(input(i), input(i - 1));
}

/// Half the way from each point to the chord between its neighbours.
std::vector<DoublePoint> stepsToChords(const FilmCurve& curve, int color) {
  std::vector<DoublePoint> steps(curve.size());
  for (int i = 1; i < lastPointOf(curve); ++i) {
    const DoublePoint before = normalizedPoint(curve, i - 1, color), own = normalizedPoint(curve, i, color),
                      after = normalizedPoint(curve, i + 1, color);
    const DoublePoint chord{after.x - before.x, after.y - before.y}, way{own.x - before.x, own.y - before.y};
    const double square = chord.x * chord.x + chord.y * chord.y;
    if (square <= 0) continue;
    const double foot = (chord.x * way.x + chord.y * way.y) / square;
    steps[i] = {(foot * chord.x - way.x) / 2, (foot * chord.y - way.y) / 2};
  }
  return steps;
}

/// Two straight lines that keep 0 and 1 and take `from` to `to`.
double throughFixpoint(double value, double from, double to) {
  if (from <= 0 || from >= 1) return value;
  return value < from ? value * to / from : 1 - (1 - value) * (1 - to) / (1 - from);
}

void pullOnce(FilmCurveSet& set, double exposure, const FilmColor& from, const FilmColor& to) {
  for (std::size_t step = 0; step < set.size(); ++step) {
    FilmCurve& curve = set[step];
    const double weight = 1 - std::abs(double(step) - double(set.size() - 1) * exposure);
    if (weight <= 0 || !hasFullScale(curve)) continue;
    for (int i = 1; i < lastPointOf(curve); ++i) {
      for (int color = 0; color < 3; ++color) {
        const auto [x, y] = normalizedPoint(curve, i, color);
        setNormalizedPoint(curve, i, color,
                           {x, std::lerp(y, throughFixpoint(y, from[color], to[color]), weight)});
      }
    }
  }
}

}  // namespace

int selectCurveForExposure(const FilmCurveSet& set, double exposure) {
  return int(std::clamp(exposure, 0.0, 1.0) * double(set.size() - 1) + 0.5);
}

DoublePoint displayedPoint(const FilmCurve& curve, int index, int channel) {
  const DoublePoint mean = meanPoint(curve, index, channel);
  return {mean.x, std::pow(mean.y, 1 / filmDisplayGamma)};
}

FilmCurve dragCurvePoint(const FilmCurve& curve, int index, int channel, DoublePoint place, bool bends) {
  FilmCurve dragged = curve;
  if (index < 1 || index >= lastPointOf(curve) || !hasFullScale(curve)) return dragged;
  const DoublePoint start = meanPoint(curve, index, channel);
  const Limits room = roomToMove(curve, index, channel, bends);
  const DoublePoint way{std::clamp(place.x - start.x, room.lowest, room.highest),
                        std::pow(std::clamp(place.y, 0.0, 1.0), filmDisplayGamma) - start.y};
  for (const int color : colorsOf(channel)) {
    const DoublePoint from = normalizedPoint(curve, index, color);
    const DoublePoint to{from.x + way.x, std::clamp(from.y + way.y, 0.0, 1.0)};
    for (int i = 1; bends && i < lastPointOf(curve); ++i) {
      const auto [x, y] = normalizedPoint(curve, i, color);
      setNormalizedPoint(dragged, i, color, {bent(x, from.x, to.x), bent(y, from.y, to.y)});
    }
    setNormalizedPoint(dragged, index, color, to);
    keepInputsRising(dragged, index, color);
  }
  return dragged;
}

bool insertPointInAllCurves(FilmCurveSet& set, int segment, DoublePoint parts) {
  const auto hasRoom = [&](const FilmCurve& curve) {
    return std::ssize(curve) < mostFilmCurvePoints && segment < lastPointOf(curve) && hasFullScale(curve);
  };
  if (!std::ranges::all_of(set, hasRoom)) return false;
  for (FilmCurve& curve : set) {
    std::array<DoublePoint, 3> point;
    for (int color = 0; color < 3; ++color) {
      const DoublePoint from = displayedPoint(curve, segment, color + 1),
                        to = displayedPoint(curve, segment + 1, color + 1);
      point[color] = {std::lerp(from.x, to.x, parts.x),
                      std::pow(std::lerp(from.y, to.y, parts.y), filmDisplayGamma)};
    }
    insertFilmCurvePoint(curve, point);
  }
  return true;
}

void deletePointInAllCurves(FilmCurveSet& set, int index) {
  for (FilmCurve& curve : set)
    if (curve.size() > 3) removeFilmCurvePoint(curve, index);
}

void smoothFilmCurve(FilmCurve& curve) {
  if (!hasFullScale(curve)) return;
  for (int color = 0; color < 3; ++color) {
    const auto steps = stepsToChords(curve, color);
    for (int i = 1; i < lastPointOf(curve); ++i) {
      const auto [x, y] = normalizedPoint(curve, i, color);
      const DoublePoint before = steps[i - 1], own = steps[i], after = steps[i + 1];
      setNormalizedPoint(
          curve, i, color,
          {x + (2 * own.x - before.x - after.x) / 3, y + (2 * own.y - before.y - after.y) / 3});
    }
    keepInputsRising(curve, 0, color);
  }
}

FilmColor referenceOutputValues(const Rgb16& sample, const FrameSettings& frame, const Negative& negative) {
  constexpr int entries = 4096, last = entries - 1;
  const ToneConditions conditions = toneConditionsOf(frame, negative);
  FilmColor light;
  for (int color = 0; color < 3; ++color) {
    std::vector<std::uint16_t> curve(entries);
    std::iota(curve.begin(), curve.end(), 0);
    if (!negative.isHighBit) conditions.applyFilmCurve(curve, frame, color + 1);
    const int input = sample[isMonochromeFilm(frame) ? monochromeColor : color];
    const int level = buildToneGammaTable(entries, color + 1, frame, conditions)[input * last / 65535];
    light[color] = std::pow(double(curve[std::min(level, last)]) / last, negative.film.activeGamma);
  }
  return light;
}

FilmCurveSet pullCurvesTowardTarget(const Rgb16& sample, const FilmColor& target, const FrameSettings& frame,
                                    Negative negative) {
  constexpr int pulls = 10;
  FilmCurveSet set = *negative.film.curves;
  negative.film.curves = &set;
  for (int pull = 0; pull < pulls; ++pull)
    pullOnce(set, frame.filmExposure, referenceOutputValues(sample, frame, negative), target);
  return set;
}
