#include "film/layer_mix.h"

#include <algorithm>
#include <cmath>

#include "film/film_catalogue.h"
#include "film/film_tables.h"
#include "imaging/parallel_rows.h"

namespace {

/// A crushed channel gets these shares of light back.
constexpr double redInGreen = 0.07, greenInBlue = 0.14;
constexpr int sumSteps = 256;

}  // namespace

double pushOfChannel(FilmRange own, FilmRange before, double sourceGamma) {
  // A range keeps a share of its level from the clear to the dense end. Beside that of the other channel, a
  // film's own layers keep more than the first of these.
  constexpr double sound = 0.5, crushed = 0.2;
  const auto leftOf = [=](FilmRange range) {
    constexpr double usualGamma = 2.2, leastLevel = 1e-3;
    const auto levelOf = [=](float sample) {
      return std::pow(sample, sourceGamma / usualGamma) + leastLevel;
    };
    return levelOf(range.low) / levelOf(range.high);
  };
  return std::clamp((sound - leftOf(own) / leftOf(before)) / (sound - crushed), 0.0, 1.0);
}

LayerMix::LayerMix(const FrameSettings& frame, double sourceGamma) {
  const auto& [master, red, green, blue] = frame.filmParameters;
  if (isMonochromeFilm(frame) || !isUsable(red) || !isUsable(green) || !isUsable(blue)) return;
  const auto share = [=](double light, double push) {
    return float(std::pow(light * push, 1 / sourceGamma));
  };
  const double greenPush = pushOfChannel(green, red, sourceGamma);
  // Beside a green that is crushed too, only red can tell about blue.
  const double bluePush =
      std::max(pushOfChannel(blue, green, sourceGamma), greenPush * pushOfChannel(blue, red, sourceGamma));
  strength_ = std::max(greenPush, bluePush);
  if (strength_ == 0) return;
  shares_ = {0, share(redInGreen, greenPush), share(greenInBlue, bluePush)};
  for (int step = 0; step <= sumSteps + 1; ++step)
    sums_.push_back(float(std::pow(1 + std::pow(double(step) / sumSteps, sourceGamma), 1 / sourceGamma)));
}

float LayerMix::sumOfLights(float one, float other) const {
  const float less = std::min(one, other), more = std::max(one, other);
  if (less <= 0) return more;
  const float place = less / more * sumSteps;
  const int below = int(place);
  return std::min(more * (sums_[below] + (place - float(below)) * (sums_[below + 1] - sums_[below])), 1.f);
}

std::array<float, 3> LayerMix::mixedLevels(std::array<float, 3> levels) const {
  for (const int color : {1, 2})
    levels[color] = sumOfLights(levels[color], shares_[color] * levels[color - 1]);
  return levels;
}

Rgb16 LayerMix::mixed(Rgb16 color) const {
  constexpr float full = 65535;
  const auto levels = mixedLevels({color[0] / full, color[1] / full, color[2] / full});
  return {color[0], std::uint16_t(levels[1] * full + 0.5f), std::uint16_t(levels[2] * full + 0.5f)};
}

void LayerMix::mix(SourceView<std::uint16_t> from, ImageView<std::uint16_t> to) const {
  parallelRows(from.rows, [&](int y) {
    const std::array source{from.plane(y, 0), from.plane(y, 1), from.plane(y, 2)};
    const std::array target{to.plane(y, 0), to.plane(y, 1), to.plane(y, 2)};
    for (int x = 0; x < from.width; ++x) {
      const Rgb16 color = mixed({source[0][x], source[1][x], source[2][x]});
      for (int channel = 0; channel < 3; ++channel) target[channel][x] = color[channel];
    }
  });
}

FrameSettings LayerMix::withMixedRanges(FrameSettings frame) const {
  if (!changesSamples()) return frame;
  auto& [master, red, green, blue] = frame.filmParameters;
  for (const auto end : {&FilmRange::low, &FilmRange::high}) {
    const auto levels = mixedLevels({red.*end, green.*end, blue.*end});
    green.*end = levels[1];
    blue.*end = levels[2];
  }
  return frame;
}
