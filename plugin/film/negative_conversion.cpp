#include "film/negative_conversion.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "film/film_catalogue.h"

namespace {

/// No part of a picture is this much denser than its clearest; only the holder is.
constexpr double holderDensity = 2;
/// So the main colour of a picture isn't taken for a cast.
constexpr double largestGain = 1.25;
/// Too much green is foliage far more often than a cast.
constexpr float leastGreenGain = 0.96f;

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

/// Some thousand pixels, spread evenly over the frame without its border.
std::vector<Rgb16> sampleFrame(const FrameSettings& frame, const Negative& negative) {
  constexpr int samplesAcross = 80;
  const double border = std::min<int>(negative.preferences.Auto_AutoFrame_Inset, 80) / 100.0;
  const auto picture = negative.pictures.source->view();
  const Rect rect = clipRectTo(imageRectToPreviewRect(shrinkRectDouble(frame.frameRect, border, border),
                                                      negative.pictures.geometry, Oriented::no),
                               {0, 0, picture.width, picture.rows});
  std::vector<Rgb16> samples;
  for (int y = rect.top; y < rect.bottom; y += 1 + rectHeight(rect) / samplesAcross) {
    for (int x = rect.left; x < rect.right; x += 1 + rectWidth(rect) / samplesAcross)
      samples.push_back({picture.plane(y, 0)[x], picture.plane(y, 1)[x], picture.plane(y, 2)[x]});
  }
  return samples;
}

/// What is darker than this in all channels is no film.
std::uint16_t holderLevel(const std::vector<Rgb16>& samples, double sourceGamma) {
  std::uint16_t clearest = 0;
  for (const Rgb16& color : samples) clearest = std::max(clearest, std::ranges::max(color));
  return std::uint16_t(clearest * std::pow(10, -holderDensity / sourceGamma));
}

/// Only a film with an orange mask is redder than blue nearly all over. Black-and-white film has none, and
/// many scanners and cameras take it away.
bool showsOrangeMask(const std::vector<Rgb16>& samples, std::uint16_t holder) {
  constexpr double fewBluePixels = 0.2;
  const auto isBlue = [=](const Rgb16& color) { return color[0] < color[2] && color[2] >= holder; };
  return double(std::ranges::count_if(samples, isBlue)) < fewBluePixels * double(samples.size());
}

std::optional<FilmParameters> measureFilmParameters(const FrameSettings& frame, const Negative& negative) {
  const PreferencesRecord& preferences = negative.preferences;
  const auto samples = sampleFrame(frame, negative);
  const std::uint16_t holder = holderLevel(samples, negative.film.sourceGamma);
  // The clear end has its strays too: pinholes, and the halos that reducing leaves along edges.
  const float strays = preferences.Special_NegAuto_Highlight;
  auto extremes = measureFrameExtremes(negative.pictures, {frame.frameRect, frame.rotationAngle},
                                       {.lowFraction = strays,
                                        .highFraction = strays,
                                        .borderPercent = preferences.Auto_AutoFrame_Inset,
                                        .skipsBlue = showsOrangeMask(samples, holder),
                                        .holderBelow = holder});
  if (!extremes) return {};
  if (isMonochromeFilm(frame)) {
    const SampleRange measured = *extremes;
    extremes->low.fill(measured.low[monochromeColor]);
    extremes->high.fill(measured.high[monochromeColor]);
  }
  const auto ranges =
      measureFilmBase(*extremes, preferences.Special_Colour_Filter, negative.film.activeGamma);
  if (!ranges) return {};
  FilmParameters parameters;
  std::ranges::transform(*ranges, parameters.begin(), [&](LevelRange range) {
    if (negative.isHighBit) return FilmRange{range.low, range.high};
    constexpr float leastWidth = 5;
    const float low = std::min(std::round(range.low * 255), 255 - leastWidth);
    return FilmRange{low / 255, std::max(std::round(range.high * 255), low + leastWidth) / 255};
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
      frame.filmChannelGains[color] = 2;
      doubled_[color] = buildToneGammaTable(entries, color + 1, frame, conditions);

      curve_[color].resize(entries);
      std::iota(curve_[color].begin(), curve_[color].end(), 0);
      frame.toneBlocks[color + 1].shadow = 0;
      frame.toneBlocks[color + 1].highlight = 255;
      if (!negative.isHighBit && conditions.applyFilmCurve)
        conditions.applyFilmCurve(curve_[color], frame, color + 1);
    }
  }

  /// From 0 to 1.
  std::array<float, 3> positiveOf(const Rgb16& sample, const std::array<float, 3>& gains) const {
    std::array<float, 3> positive;
    for (int color = 0; color < 3; ++color) {
      const int entry = sample[color] / (65536 / entries);
      const float plain = plain_[color][entry],
                  gained = plain + (doubled_[color][entry] - plain) * (gains[color] - 1);
      positive[color] = float(curve_[color][std::clamp(int(gained + 0.5f), 0, entries - 1)]) / (entries - 1);
    }
    return positive;
  }

 private:
  static constexpr int entries = 4096;
  /// The inversion with the gains 1 and 2, and the film curve that follows it with 8 bits.
  std::array<std::vector<std::uint16_t>, 3> plain_, doubled_, curve_;
};

/// How much a colour says about a cast: 1 for grey, little for a sky or a meadow.
float greyness(const std::array<float, 3>& color) {
  constexpr float usualCast = 0.15f, darkNoise = 0.05f, least = 0.1f;
  const auto [lowest, highest] = std::ranges::minmax(color);
  const float saturation = (highest - lowest) / (highest + darkNoise) / usualCast;
  const float share = 1 / (1 + saturation * saturation);
  return std::lerp(least, 1.f, share * share);
}

}  // namespace

bool updateNegativeConversion(FrameSettings& frame, const Negative& negative) {
  if (!isMeasurable(frame, negative.pictures)) return false;
  if (hasAutomaticExpansion(frame))
    frame.filmParameters = measureFilmParameters(frame, negative).value_or(frame.filmParameters);
  balanceFilmChannels(frame, negative);
  return true;
}

void balanceFilmChannels(FrameSettings& frame, const Negative& negative) {
  if (frame.filmMode == 0 || !isMeasurable(frame, negative.pictures)) return;
  frame.filmChannelGains.fill(1);
  if (isMonochromeFilm(frame)) return;
  auto samples = sampleFrame(frame, negative);
  std::erase_if(samples, [holder = holderLevel(samples, negative.film.sourceGamma)](const Rgb16& color) {
    return std::ranges::max(color) < holder;
  });

  // Each round knows better what is grey.
  constexpr int rounds = 4;
  const GainTrial trial(frame, negative);
  std::array<float, 3>& gains = frame.filmChannelGains;
  for (int round = 0; round < rounds; ++round) {
    std::array<double, 3> sums{};
    for (const Rgb16& sample : samples) {
      const auto positive = trial.positiveOf(sample, gains);
      const float weight = greyness(positive);
      for (int color = 0; color < 3; ++color) sums[color] += weight * positive[color];
    }
    const double middle = std::clamp(sums[0], std::min(sums[1], sums[2]), std::max(sums[1], sums[2]));
    for (int color = 0; color < 3; ++color) {
      if (sums[color] > 0)
        gains[color] = float(std::clamp(gains[color] * middle / sums[color], 1 / largestGain, largestGain));
    }
  }
  gains[1] = std::max(gains[1], leastGreenGain * std::sqrt(gains[0] * gains[2]));
}

bool lacksAColor(const FrameSettings& frame, const Negative& negative) {
  if (!negative.pictures.source) return false;
  const auto samples = sampleFrame(frame, negative);
  const std::uint16_t holder = holderLevel(samples, negative.film.sourceGamma);
  const double share = std::pow(10, -holderDensity / negative.film.sourceGamma);
  int film = 0, lacking = 0;
  for (const Rgb16& color : samples) {
    if (color[monochromeColor] < holder) continue;
    ++film;
    lacking += std::ranges::min(color) < share * color[monochromeColor];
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
