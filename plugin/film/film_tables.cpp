#include "film/film_tables.h"

#include <algorithm>
#include <cmath>

#include "film/factory_films.h"
#include "film/film_range.h"
#include "tonal/spline.h"

namespace {

using Table = std::vector<std::uint16_t>;

constexpr int fewestPoints = 3, mostPoints = 60;
constexpr double whiteSample = 65535;

FilmLevels levelsOfChannel(const FilmCurvePoint& point, int channel) {
  if (channel >= 1 && channel <= 3) return point[channel - 1];
  const auto mean = [&](auto field) {
    return std::int16_t((point[0].*field + point[1].*field + point[2].*field + 1) / 3);
  };
  return {mean(&FilmLevels::input), mean(&FilmLevels::output)};
}

double encoded(double light, double gamma) {
  light = std::clamp(light, 0.0, 1.0);
  return gamma > 0 ? std::pow(light, 1 / gamma) : light;
}

struct Knots {
  std::vector<double> x, y;
};

/// Of points with the same input, the last counts.
Knots knotsOf(const FilmCurve& curve, const FilmSegment& segment, int channel, double gamma) {
  Knots knots;
  const FilmLevels scale = levelsOfChannel(curve.back(), channel);
  if (curve.size() > mostPoints || scale.input <= 0 || scale.output <= 0) return knots;
  for (const FilmCurvePoint& point : curve) {
    const FilmLevels levels = levelsOfChannel(point, channel);
    const double x = std::lerp(segment.x0, segment.x1, encoded(double(levels.input) / scale.input, 0));
    if (knots.x.empty() || x != knots.x.back()) knots.x.push_back(x), knots.y.emplace_back();
    knots.y.back() = std::lerp(segment.y0, segment.y1, encoded(double(levels.output) / scale.output, gamma));
  }
  return knots;
}

std::span<std::uint16_t> entriesOf(std::span<std::uint16_t> table, const FilmSegment& segment) {
  const int first = int(std::ceil(segment.x0)), last = int(std::floor(segment.x1));
  return last < first ? table.first(0) : table.subspan(first, last - first + 1);
}

/// The value at `part`, from 0 to 1, of the way through a table.
double interpolate(std::span<const std::uint16_t> table, double part) {
  const double place = part * double(table.size() - 1);
  const std::size_t below = std::min(std::size_t(place), table.size() - 2);
  return table[below] + (place - double(below)) * (table[below + 1] - table[below]);
}

FilmRange rangeOf(const FrameSettings& frame, int channel) {
  return isUsable(frame.filmParameters[channel]) ? frame.filmParameters[channel] : FilmRange{0, 1};
}

/// A thin or flat negative is printed on harder paper, and the layers of a film differ in contrast. The light
/// of a layer to this power spans the density that the model of film and paper expects.
double gradeOf(FilmRange range, double sourceGamma) {
  constexpr double expectedDensity = 1, softest = 0.4, hardest = 4;
  const double density = densityOfSample(range.low, sourceGamma) - densityOfSample(range.high, sourceGamma);
  return std::clamp(expectedDensity / density, softest, hardest);
}

/// Harder paper alone would leave a thin negative dark. All layers get the same, so that greys stay grey.
double exposureForThinFilm(const FrameSettings& frame, double sourceGamma) {
  constexpr double perDoubledGrade = 0.12;
  constexpr int green = 2;
  return perDoubledGrade * std::log2(std::max(gradeOf(rangeOf(frame, green), sourceGamma), 1.0));
}

/// A profile is made for even steps of light, but the file's samples have a gamma. This is the frame's curve
/// over even steps of the samples, so that a film looks the same in every encoding. `overhang` is the part of
/// the range by which the samples go beyond each end.
Table curveOverSamples(const FilmCurveSet& set, const FrameSettings& frame, int channel, double overhang,
                       double sourceGamma, double activeGamma) {
  constexpr int steps = 4096;
  Table overLight(steps + 1), overSamples(steps + 1);
  const double exposure =
      frame.filmExposure + (comesFromFilmModel(set) ? exposureForThinFilm(frame, sourceGamma) : 0);
  buildFilmCurve(set, exposure, overLight, {0, steps, 0, whiteSample}, channel, activeGamma);
  const FilmRange range = rangeOf(frame, channel);
  const double power = sourceGamma * (comesFromFilmModel(set) ? gradeOf(range, sourceGamma) : 1);
  const auto lightAt = [&](double place) {
    return std::pow(std::lerp(double(range.high), double(range.low), std::clamp(place, 0.0, 1.0)), power);
  };
  const double clearest = lightAt(0), densest = lightAt(1);
  for (int step = 0; step <= steps; ++step) {
    const double light = lightAt(std::lerp(-overhang, 1 + overhang, double(step) / steps));
    const double part = std::clamp((clearest - light) / (clearest - densest), 0.0, 1.0);
    overSamples[step] = std::uint16_t(interpolate(overLight, part) + 0.5);
  }
  return overSamples;
}

void stretchInto(std::span<std::uint16_t> table, const FilmSegment& segment, const Table& curve) {
  const auto entries = entriesOf(table, segment);
  const double last = double(entries.size()) - 1, scale = (segment.y1 - segment.y0) / whiteSample;
  for (std::size_t i = 0; i < entries.size(); ++i)
    entries[i] =
        std::uint16_t(segment.y0 + scale * interpolate(curve, last > 0 ? double(i) / last : 1) + 0.5);
}

/// Puts the curve before the part of a table that lies between a block's shadow and highlight.
void applyFilmCurveToTable(std::span<std::uint16_t> table, const ChannelCurveBlock& block,
                           const Table& curve) {
  const int length = int(table.size()), scale = length / 256;
  const int first = scale * block.shadow, last = std::clamp(scale * block.highlight - 1, 0, length - 1);
  if (last <= first) return;
  const Table tones(table.begin() + first, table.begin() + last + 1);
  for (int i = first; i <= last; ++i)
    table[i] = std::uint16_t(
        interpolate(tones, interpolate(curve, double(i - first) / (last - first)) / whiteSample) + 0.5);
}

}  // namespace

void evaluateFilmCurve(const FilmCurve& curve, std::span<std::uint16_t> table, const FilmSegment& segment,
                       int channel, double gamma) {
  const auto entries = entriesOf(table, segment);
  const Knots knots = knotsOf(curve, segment, channel, gamma);
  if (knots.x.size() >= fewestPoints && entries.size() > 1) {
    sampleSplineTo16BitTable(knots.x, knots.y, entries);
    const auto [lowest, highest] = std::minmax(segment.y0, segment.y1);
    for (std::uint16_t& level : entries) level = std::uint16_t(std::clamp<double>(level, lowest, highest));
    return;
  }
  const double first = std::ceil(segment.x0) - segment.x0, width = segment.x1 - segment.x0;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const double part = width > 0 ? (first + double(i)) / width : 1;
    entries[i] = std::uint16_t(std::lerp(segment.y0, segment.y1, encoded(part, gamma)) + 0.5);
  }
}

void buildFilmCurve(const FilmCurveSet& set, double exposure, std::span<std::uint16_t> table,
                    const FilmSegment& segment, int channel, double gamma) {
  const double place = double(set.size() - 1) * std::clamp(exposure, 0.0, 1.0);
  const auto lower = std::size_t(place), upper = std::size_t(std::ceil(place));
  evaluateFilmCurve(set[lower], table, segment, channel, gamma);
  if (lower == upper) return;
  Table other(table.size());
  evaluateFilmCurve(set[upper], other, segment, channel, gamma);
  const auto entries = entriesOf(table, segment);
  std::ranges::transform(entries, entriesOf(other, segment), entries.begin(), [&](double from, double to) {
    return std::uint16_t(from + (to - from) * (place - double(lower)) + 0.5);
  });
}

void addFilmConversion(ToneConditions& conditions, const FrameSettings& frame, const FilmConversion& film) {
  // The tables want these ranges in the active gamma; the frame has them as the file's samples are.
  const double gamma = conditions.gamma.value();
  for (std::size_t channel = 0; channel < frame.filmParameters.size(); ++channel) {
    if (const FilmRange range = frame.filmParameters[channel]; isUsable(range))
      conditions.defaultFilmRange[channel] = {float(encoded(range.low, gamma)),
                                              float(encoded(range.high, gamma))};
  }
  if (!film.curves) return;

  const auto curveOf = [set = *film.curves, source = film.sourceGamma, active = film.activeGamma](
                           const FrameSettings& toned, int channel, double overhang) {
    return curveOverSamples(set, toned, channel, overhang, source, active);
  };
  conditions.genericFilm = conditions.invertNegative;
  conditions.buildFilmCurve = [curveOf](ToneConditions::Table table, double x0, double x1, double y0,
                                        double y1, int channel, const FrameSettings& toned, double) {
    stretchInto(table, {x0, x1, y0, y1}, curveOf(toned, channel, 0));
  };
  // The inversion of 8 bits leaves a twentieth of the scale free at each end.
  constexpr double inversionMargin = 0.05, overhang = inversionMargin / (1 - 2 * inversionMargin);
  conditions.applyFilmCurve = [curveOf](ToneConditions::Table table, const FrameSettings& toned,
                                        int channel) {
    applyFilmCurveToTable(table, toned.toneBlocks[channel], curveOf(toned, channel, overhang));
  };
}
