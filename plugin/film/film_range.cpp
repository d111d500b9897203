#include "film/film_range.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "film/layer_mix.h"

namespace {

constexpr double fullSample = 65535;
/// Each end of a layer is the mean of this share of the picture, without the outermost quarter of it.
constexpr double leastEndShare = 0.006, endSharePerTolerance = 12;
/// Areas have less contrast than pixels, so the range reaches these shares beyond its ends.
constexpr double blackMargin = 0.02, whiteMargin = 0.07;
/// A layer's slope lies between what its ends say and what its steps say.
constexpr double trustInSteps = 0.5;
/// The layers of a film are nearly as steep as each other, and a larger difference comes of what the picture
/// shows. So the logarithm of a slope beside green has a limit. It is also drawn towards 0 by a share when a
/// camera has crushed a channel, since that makes the channel look steeper.
constexpr double steepestSlope = 0.45, likenessWhenCrushed = 0.4;

struct Weighted {
  double value, weight;
};
using Distribution = std::vector<Weighted>;

/// Gives the mean of the values between two shares of the weight. A single percentile would jump.
double meanBetween(const Distribution& sorted, double from, double to) {
  double total = 0;
  for (const Weighted& each : sorted) total += each.weight;
  double passed = 0, sum = 0;
  for (const auto& [value, weight] : sorted) {
    sum += value * std::max(std::min(passed + weight, to * total) - std::max(passed, from * total), 0.0);
    passed += weight;
  }
  return sum / ((to - from) * total);
}

void sortByValue(Distribution& values) {
  std::ranges::sort(values, {}, &Weighted::value);
}

/// Levels are samples of a file with the usual gamma, from 0 to 1.
constexpr double usualGamma = 2.2, levelFloor = 0.02;

double densityOfLevel(double level) {
  return -usualGamma * std::log10(level + levelFloor);
}

std::uint16_t sampleOfDensity(double density, double sourceGamma) {
  const double level = std::clamp(std::pow(10, -density / usualGamma) - levelFloor, 0.0, 1.0);
  return std::uint16_t(fullSample * std::pow(level, usualGamma / sourceGamma) + 0.5);
}

using Densities = std::array<double, 3>;

/// The logarithm of a layer's slope beside green, and how far it is believed.
struct StepSlope {
  double slope = 0, trust = 0;
};

/// Steps that disagree lie between things of different colours, as on a chart, and tell nothing of the film.
StepSlope slopeOfRatios(Distribution ratios) {
  constexpr double usualSpread = 0.4, uselessSpread = 0.75;
  if (ratios.empty()) return {};
  sortByValue(ratios);
  const double spread = meanBetween(ratios, 0.5, 0.9) - meanBetween(ratios, 0.1, 0.5);
  return {meanBetween(ratios, 0.3, 0.7),
          trustInSteps * std::clamp((uselessSpread - spread) / (uselessSpread - usualSpread), 0.0, 1.0)};
}

/// Most steps between neighbours are light and shade on one thing. So they tell how steep each layer is
/// beside green, whatever colours the picture has.
std::array<StepSlope, 3> slopesOfSteps(const FilmAreas& film, const std::vector<Densities>& densities) {
  std::array<Distribution, 3> ratios;
  constexpr int apart = 2;
  const auto addStep = [&](int from, int to) {
    const double weight = film.areas[from].weight * film.areas[to].weight;
    const double green = densities[to][1] - densities[from][1];
    for (const int color : {0, 2}) {
      const double own = densities[to][color] - densities[from][color];
      if (weight > 0 && own * green > 0)
        ratios[color].push_back({std::log(own / green), weight * std::sqrt(own * green)});
    }
  };
  for (int row = 0; row + apart < film.rows; ++row) {
    for (int column = 0; column + apart < film.columns; ++column) {
      const int here = row * film.columns + column;
      addStep(here, here + apart);
      addStep(here, here + apart * film.columns);
    }
  }
  return {slopeOfRatios(std::move(ratios[0])), {}, slopeOfRatios(std::move(ratios[2]))};
}

}  // namespace

double densityOfSample(double sample, double sourceGamma) {
  return densityOfLevel(std::pow(sample, sourceGamma / usualGamma));
}

std::optional<SampleRange> measureFilmRange(const FilmAreas& film, double sourceGamma, double tolerance) {
  std::vector<Densities> densities;
  std::array<Distribution, 3> layers;
  for (const auto& [color, weight] : film.areas) {
    Densities& own = densities.emplace_back();
    for (int layer = 0; layer < 3 && weight > 0; ++layer) {
      own[layer] = densityOfSample(color[layer] / fullSample, sourceGamma);
      layers[layer].push_back({own[layer], weight});
    }
  }
  if (layers[0].empty()) return std::nullopt;

  const double share = leastEndShare + endSharePerTolerance * tolerance;
  Densities black, span;
  for (int layer = 0; layer < 3; ++layer) {
    sortByValue(layers[layer]);
    black[layer] = meanBetween(layers[layer], share / 4, share);
    span[layer] = std::max(meanBetween(layers[layer], 1 - share, 1 - share / 4) - black[layer], 1e-3);
  }
  const auto endsOf = [&](int layer) {
    return FilmRange{float(sampleOfDensity(black[layer] + span[layer], sourceGamma) / fullSample),
                     float(sampleOfDensity(black[layer], sourceGamma) / fullSample)};
  };
  const auto steps = slopesOfSteps(film, densities);
  // The steps of a channel that is pushed against 0 say nothing of the film, and only its ends count.
  const double greenPush = pushOfChannel(endsOf(1), endsOf(0), sourceGamma),
               bluePush = pushOfChannel(endsOf(2), endsOf(1), sourceGamma);
  const Densities soundness{1 - greenPush, 1, (1 - greenPush) * (1 - bluePush)};
  const double likeness = likenessWhenCrushed * std::max(greenPush, bluePush);
  Densities slope, reaches;
  for (int layer = 0; layer < 3; ++layer) {
    const double measured =
        std::lerp(std::log(span[layer] / span[1]), steps[layer].slope, steps[layer].trust * soundness[layer]);
    slope[layer] = std::exp(std::clamp((1 - likeness) * measured, -steepestSlope, steepestSlope));
    reaches[layer] = span[layer] / slope[layer];
  }
  // One white for all layers lets a yellow light or a blue sky keep its colour. It lies between the layers
  // that reach furthest: by the first alone, a strong colour would darken all others.
  std::ranges::sort(reaches);
  const double reach = std::midpoint(reaches[1], reaches[2]);
  SampleRange range;
  for (int layer = 0; layer < 3; ++layer) {
    const double width = reach * slope[layer];
    range.high[layer] = sampleOfDensity(black[layer] - blackMargin * width, sourceGamma);
    range.low[layer] = sampleOfDensity(black[layer] + (1 + whiteMargin) * width, sourceGamma);
  }
  return range;
}
