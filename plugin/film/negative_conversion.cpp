#include "film/negative_conversion.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "film/film_catalogue.h"
#include "film/film_range.h"
#include "film/layer_mix.h"
#include "imaging/parallel_rows.h"
#include "settings/frames/found_values.h"

namespace {

/// So the main colour of a picture isn't taken for a cast.
constexpr float largestGain = 1.25f;
constexpr int balancingRounds = 3;
/// Even a pure colour says this much about a cast.
constexpr float leastGreyness = 0.03f;
/// This keeps a picture with little grey from being balanced on that little. The ends of a crushed channel
/// tell less of its colour, so the greys have more say there.
constexpr double usualRestraint = 0.08, restraintWhenCrushed = 0.02;

/// Of a frame that is half a pixel too large, nothing is missing.
bool isShownWhole(const FrameSettings& frame, const PreviewGeometry& geometry) {
  if (!geometry.isZoomed) return true;
  const DoubleRect shown = geometry.shown, wanted = frame.scanRect();
  const double slack = 0.02 * std::max(shown.width, shown.height);
  return wanted.x >= shown.x - slack && wanted.x + wanted.width <= shown.x + shown.width + slack &&
         wanted.y >= shown.y - slack && wanted.y + wanted.height <= shown.y + shown.height + slack;
}

bool isMeasurable(const FrameSettings& frame, const PreviewPictures& pictures) {
  return pictures.source &&
         (isShownWhole(frame, pictures.geometry) || std::ranges::none_of(frame.filmParameters, isUsable));
}

FilmAreas areasOf(const FrameSettings& frame, const Negative& negative) {
  return measureFilmAreas(negative.pictures, {frame.frameRect, frame.rotationAngle},
                          negative.measuring.marginPercent, negative.film.sourceGamma);
}

std::optional<FilmParameters> measureFilmParameters(const FrameSettings& frame, const Negative& negative,
                                                    FilmAreas film) {
  if (isMonochromeFilm(frame)) {
    for (FilmAreas::Area& area : film.areas) area.color.fill(std::uint16_t(area.color[monochromeColor]));
  }
  const FilmMeasuring& measuring = negative.measuring;
  const auto extremes = measureFilmRange(film, negative.film.sourceGamma, measuring.tolerance);
  if (!extremes) return {};
  const auto ranges = measureFilmBase(*extremes, measuring.greyFilter, negative.film.activeGamma);
  if (!ranges) return {};
  FilmParameters parameters;
  std::ranges::transform(*ranges, parameters.begin(), [&](LevelRange range) {
    if (negative.isHighBit) return FilmRange{range.low, range.high};
    constexpr float leastWidth = 5 / 255.f;
    const float low = std::min(range.low, 1 - leastWidth);
    return FilmRange{low, std::max(range.high, low + leastWidth)};
  });
  return parameters;
}

/// What becomes of the film's colours with any gains, before the user's own tone curves.
class GainTrial {
 public:
  GainTrial(FrameSettings frame, const Negative& negative) {
    const ToneConditions conditions = toneConditionsOf(frame, negative);
    for (int color = 0; color < 3; ++color) {
      frame.filmChannelGains[color] = 1;
      plain_[color] = buildToneGammaTable(entries, color + 1, frame, conditions);
      frame.filmChannelGains[color] = 0.5;
      halved_[color] = buildToneGammaTable(entries, color + 1, frame, conditions);

      curve_[color].resize(entries);
      std::iota(curve_[color].begin(), curve_[color].end(), 0);
      frame.toneBlocks[color + 1].shadow = 0;
      frame.toneBlocks[color + 1].highlight = 255;
      if (!negative.isHighBit && conditions.applyFilmCurve)
        conditions.applyFilmCurve(curve_[color], frame, color + 1);
    }
  }

  /// The result runs from 0 to 1.
  float positiveOf(int color, std::uint16_t sample, float gain) const {
    const int entry = sample / (65536 / entries);
    const float plain = plain_[color][entry],
                gained = plain + 2 * (plain - halved_[color][entry]) * (gain - 1);
    return float(curve_[color][std::clamp(int(gained + 0.5f), 0, entries - 1)]) / (entries - 1);
  }

 private:
  static constexpr int entries = 4096;
  /// The inversion with the gains 1 and 0.5, and the film curve that follows it with 8 bits.
  std::array<std::vector<std::uint16_t>, 3> plain_, halved_, curve_;
};

/// Tells how much a colour says about a cast: 1 for grey, little for a sky or a meadow.
float greyness(const std::array<float, 3>& color) {
  constexpr float usualCast = 0.15f, darkNoise = 0.05f;
  const auto [lowest, highest] = std::ranges::minmax(color);
  const float saturation = (highest - lowest) / (highest + darkNoise) / usualCast;
  const float share = 1 / (1 + saturation * saturation);
  return share * share;
}

/// Weighs each area by what it says about a cast, with the gains found so far.
std::vector<float> castWeights(const FilmAreas& film, const GainTrial& trial,
                               const std::array<float, 3>& gains) {
  std::vector<float> weights;
  for (const auto& [sample, weight] : film.areas) {
    std::array<float, 3> positive;
    for (int color = 0; color < 3; ++color)
      positive[color] = trial.positiveOf(color, sample[color], gains[color]);
    weights.push_back(weight * std::lerp(leastGreyness, 1.f, greyness(positive)));
  }
  return weights;
}

/// Halves the interval until `sumWith`, which rises with the gain, gives what is wanted.
template <class Sum>
float gainThatGives(double wanted, const Sum& sumWith) {
  float lowest = 1 / largestGain, highest = largestGain;
  for (int step = 0; step < 9; ++step) {
    const float middle = (lowest + highest) / 2;
    (sumWith(middle) < wanted ? lowest : highest) = middle;
  }
  return (lowest + highest) / 2;
}

void balanceOver(FilmAreas film, FrameSettings& frame, const Negative& negative) {
  if (frame.filmMode == 0) return;
  std::array<float, 3>& gains = frame.filmChannelGains;
  gains.fill(1);
  if (isMonochromeFilm(frame) || film.areas.empty()) return;
  const LayerMix mix(frame, negative.film.sourceGamma);
  for (FilmAreas::Area& area : film.areas) area.color = mix.mixed(area.color);
  const double restraint =
      std::lerp(usualRestraint, restraintWhenCrushed, mix.strength()) * double(film.areas.size());
  const GainTrial trial(mix.withMixedRanges(frame), negative);
  // Each round knows better what is grey.
  for (int round = 0; round < balancingRounds; ++round) {
    const std::vector<float> weights = castWeights(film, trial, gains);
    const auto sumOf = [&](int color, float gain) {
      double sum = restraint * gain;
      for (std::size_t area = 0; area < weights.size(); ++area)
        sum += weights[area] * trial.positiveOf(color, film.areas[area].color[color], gain);
      return sum;
    };
    std::array sums{sumOf(0, 1), sumOf(1, 1), sumOf(2, 1)};
    std::ranges::sort(sums);
    parallelRows(3, [&](int color) {
      gains[color] = gainThatGives(sums[1], [&](float gain) { return sumOf(color, gain); });
    });
  }
}

}  // namespace

bool updateNegativeConversion(FrameSettings& frame, const Negative& negative) {
  if (!isMeasurable(frame, negative.pictures)) return false;
  const FilmAreas film = areasOf(frame, negative);
  const auto measured =
      hasAutomaticExpansion(frame) ? measureFilmParameters(frame, negative, film) : std::nullopt;
  frame.filmParameters = measured.value_or(frame.filmParameters);
  balanceOver(film, frame, negative);
  if (isShownWhole(frame, negative.pictures.geometry)) markFilmMeasured(frame);
  return true;
}

bool isFilmMeasured(const FrameSettings& frame) {
  return isFound(frame, FrameValue::film);
}

void markFilmMeasured(FrameSettings& frame) {
  noteFound(frame, FrameValue::film);
}

void renumberFilm(FrameSettings& frame, const FilmChoice& film) {
  const bool isMeasured = isFilmMeasured(frame);
  setFilmChoice(frame, film);
  if (isMeasured) markFilmMeasured(frame);
}

void balanceFilmChannels(FrameSettings& frame, const Negative& negative) {
  if (frame.filmMode != 0 && isMeasurable(frame, negative.pictures))
    balanceOver(areasOf(frame, negative), frame, negative);
}

bool lacksAColor(const FrameSettings& frame, const Negative& negative) {
  const double share = std::pow(10, -holderDensity / negative.film.sourceGamma);
  // A camera may cut off the blue of a colour film too. Its mask is much redder than a yellow lamp.
  constexpr double maskDensity = 0.45, yellowLampDensity = 1;
  const double greenOfMask = std::pow(10, -maskDensity / negative.film.sourceGamma);
  const double blueOfYellowLamp = std::pow(10, -yellowLampDensity / negative.film.sourceGamma);
  double film = 0, lacking = 0;
  for (const auto& [color, ownWeight] : areasOf(frame, negative).areas) {
    // The clear parts tell more than the dense ones, where noise fills an empty channel.
    const double weight = double(ownWeight) * color[monochromeColor];
    film += weight;
    const bool isMasked = color[1] < greenOfMask * color[0];
    const bool lacksOne =
        color[2] < blueOfYellowLamp * color[1] || std::ranges::min(color) < share * color[monochromeColor];
    if (!isMasked && lacksOne) lacking += weight;
  }
  return 2 * lacking > film;
}

ToneConditions toneConditionsOf(const FrameSettings& frame, const Negative& negative) {
  ToneConditions conditions;
  conditions.gamma = ToneGamma(negative.film.activeGamma / negative.film.sourceGamma);
  conditions.negative = true;
  conditions.highBitSource = negative.isHighBit;
  addFilmConversion(conditions, frame, negative.film);
  return conditions;
}
