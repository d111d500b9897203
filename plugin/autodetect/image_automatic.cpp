#include "autodetect/image_automatic.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "tonal/cast_removal.h"
#include "tonal/curve_block.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/frame_histogram.h"
#include "tonal/point_pipettes.h"

namespace {

using Counts = DibHistograms::Counts;

/// This share of the pixels may always lie beyond a point, so that no speck decides.
constexpr double speckShare = 0.0001;
/// This share of the pixels may be lamps in an under-exposed picture, or burnt out in one channel.
constexpr double mostFalseLights = 0.02;
/// A picture is under-exposed when nothing else is this light.
constexpr int underExposedBelow = 80;
/// Points are never closer, so that an empty sheet doesn't turn into noise.
constexpr int smallestRange = 64;
constexpr int middleGrey = 118;
/// The mid-tone slider moves middle grey by 32 levels in its 20 steps.
constexpr double midtoneStepsPerLevel = 20.0 / 32;
/// A picture whose lightness deviates less gets contrast.
constexpr double wantedDeviation = 55;
constexpr int largestAutoContrast = 15;

struct Levels {
  int shadow = 0, highlight = 255;
};

struct Threshold {
  double share = speckShare;  ///< of the pixels may lie beyond the point
  int levels = 0;             ///< and it lies so much further inside
};

/// How the points of each channel are found.
struct PointRule {
  std::optional<Threshold> black, white;  ///< without one, the point stays at the end
};

double pixelCount(const Counts& counts) {
  return std::accumulate(counts.begin(), counts.end(), 0.0);
}

/// Tells how many levels the point lies from the end at which `first` stands.
template <class Iterator>
int depthOfPoint(Iterator first, double pixels, Threshold threshold) {
  int depth = 0;
  for (double beyond = first[0]; beyond <= threshold.share * pixels && depth < 255;) beyond += first[++depth];
  return std::min(depth + threshold.levels, 255);
}

/// Gives the share of the way to middle grey by which a dark picture is brightened or a bright one darkened.
double midtoneShare(bool isDark, int type, const AutomaticSettings& settings) {
  if (type == (isDark ? motif::night : motif::snow)) return 0;
  const double percent = isDark ? settings.lightening : settings.darkening;
  if (!(percent > 0)) return 0;
  return std::min(percent, 100.0) / (isDark && type == motif::evening ? 200 : 100);
}

Threshold thresholdOf(const AutomaticSettings::Threshold& chosen, bool isCameraFile) {
  const int value = isCameraFile ? chosen.ofCameraFile : chosen.value;
  if (chosen.isLevels) return {.levels = std::max(value, 0)};
  return {.share = std::max(value / 1000.0, speckShare)};
}

/// The share of lights that say nothing about the picture's white.
double shareOfFalseLights(const DibHistograms& histograms, bool isBrightened) {
  const double pixels = pixelCount(histograms.luminance);
  // A lamp in the dark would keep all the rest dark.
  const int mainHighlight = 255 - depthOfPoint(histograms.luminance.rbegin(), pixels, {mostFalseLights});
  if (isBrightened && mainHighlight < underExposedBelow) return mostFalseLights;
  // Where one channel is burnt out, the others can't be compared with it.
  const double burnt = std::max({histograms.red.back(), histograms.green.back(), histograms.blue.back()});
  return std::min(burnt / pixels, mostFalseLights);
}

PointRule pointRuleFor(const DibHistograms& histograms, int type, const AutomaticConditions& conditions) {
  const AutomaticSettings& settings = conditions.settings;
  const bool isRaw = conditions.picture.isCameraRaw;
  PointRule rule{thresholdOf(settings.black, isRaw), thresholdOf(settings.white, isRaw)};
  const bool isBrightened = type != motif::evening && midtoneShare(true, type, settings) > 0;
  rule.white->share = std::max(rule.white->share, shareOfFalseLights(histograms, isBrightened));
  if (type == motif::snow) rule.black.reset();
  if (type == motif::night) rule.white.reset();
  return rule;
}

Levels movedApart(Levels levels) {
  const int missing = smallestRange - (levels.highlight - levels.shadow);
  if (missing <= 0) return levels;
  const int shadow = std::clamp(levels.shadow - missing / 2, 0, 255 - smallestRange);
  return {shadow, shadow + smallestRange};
}

Levels ownLevels(const Counts& counts, const PointRule& rule) {
  const double pixels = pixelCount(counts);
  return movedApart({rule.black ? depthOfPoint(counts.begin(), pixels, *rule.black) : 0,
                     rule.white ? 255 - depthOfPoint(counts.rbegin(), pixels, *rule.white) : 255});
}

CastFlags castFlagsOf(int type, const AutomaticConditions& conditions) {
  const AutomaticCall& call = conditions.call;
  if (call.fullCastRemoval) return {};
  if (call.preset) return call.preset->cast;
  return getMotifAutoFlags(type, conditions.userMotifs,
                           conditions.settings.keepsCast != call.invertsCastOption);
}

/// Each channel goes its degree of the way from the common points to its own.
void setColorLevels(FrameSettings& frame, const DibHistograms& histograms, int type,
                    const AutomaticConditions& conditions) {
  const PointRule rule = pointRuleFor(histograms, type, conditions);
  const std::array own{ownLevels(histograms.red, rule), ownLevels(histograms.green, rule),
                       ownLevels(histograms.blue, rule)};
  const Levels common{std::ranges::min(own, {}, &Levels::shadow).shadow,
                      std::ranges::max(own, {}, &Levels::highlight).highlight};
  const CastFlags cast = castFlagsOf(type, conditions);
  const int degree = conditions.call.fullCastRemoval ? 100 : std::min(conditions.settings.castRemoval, 100);
  const int shadowDegree = cast.keepsInShadows() ? 0 : degree;
  const int highlightDegree = cast.keepsInHighlights() ? 0 : degree;
  for (std::size_t color = 0; color < own.size(); ++color) {
    ChannelCurveBlock& block = frame.toneBlocks[color + 1];
    block.shadow = toShort(levelAtCastDegree(common.shadow, own[color].shadow, shadowDegree));
    block.highlight = toShort(levelAtCastDegree(common.highlight, own[color].highlight, highlightDegree));
  }
  frame.histogramSetting = std::uint8_t(std::max(shadowDegree, highlightDegree));
}

std::array<std::uint8_t, 256> levelsTable(const ChannelCurveBlock& block) {
  std::array<std::uint8_t, 256> table{};
  for (int level = 0; level < 256; ++level) {
    const double place =
        std::clamp(double(level - block.shadow) / (block.highlight - block.shadow), 0.0, 1.0);
    table[level] = std::uint8_t(std::lround(block.outputMin + place * (block.outputMax - block.outputMin)));
  }
  return table;
}

Counts lightnessAfterLevels(const FrameSettings& frame, const PreviewPictures& pictures,
                            HistogramRequest request, const Counts& before) {
  if (frame.colorMode != FrameColorMode::color) {
    const auto table = levelsTable(frame.toneBlocks[0]);
    Counts after{};
    for (std::size_t level = 0; level < after.size(); ++level) after[table[level]] += before[level];
    return after;
  }
  request.lightness = [reds = levelsTable(frame.toneBlocks[1]), greens = levelsTable(frame.toneBlocks[2]),
                       blues = levelsTable(frame.toneBlocks[3])](int red, int green, int blue) {
    return 256 * lightnessOfRgb(reds[red / 256], greens[green / 256], blues[blue / 256]);
  };
  return FrameHistogram(pictures, frame, request).luminance;
}

struct Lightness {
  double mean = 0, deviation = 0;
};

Lightness describe(const Counts& counts) {
  double sum = 0, squares = 0;
  for (int level = 0; level < 256; ++level) {
    sum += double(counts[level]) * level;
    squares += double(counts[level]) * level * level;
  }
  const double pixels = pixelCount(counts), mean = sum / pixels;
  return {mean, std::sqrt(std::max(squares / pixels - mean * mean, 0.0))};
}

/// Positive darkens.
int midtonesFor(double mean, int type, const AutomaticSettings& settings) {
  const double share = midtoneShare(mean < middleGrey, type, settings);
  const auto steps = int(std::lround(share * (mean - middleGrey) * midtoneStepsPerLevel));
  return std::clamp(steps, -mostMidtones, mostMidtones);
}

/// Contrast turns about middle grey, so it would only darken a very dark picture.
int autoContrastFor(const Lightness& lightness) {
  const double wanted =
      std::clamp<double>((wantedDeviation - lightness.deviation) / 2, 0, largestAutoContrast);
  return int(std::lround(wanted * std::clamp(2 * lightness.mean / middleGrey - 0.5, 0.0, 1.0)));
}

MotifPreset slidersFor(int type, const Lightness& lightness, const AutomaticConditions& conditions) {
  MotifPreset preset =
      conditions.call.preset.value_or(getMotifPreset(type, conditions.userMotifs).value_or(MotifPreset{}));
  std::int16_t& contrast = preset.values[MotifPreset::contrast];
  std::uint8_t& usesContrast = preset.isUsed[MotifPreset::contrast];
  if (hasAutoContrast(conditions.settings, conditions.picture) && (contrast == 0 || !usesContrast)) {
    contrast = toShort(autoContrastFor(lightness));
    usesContrast = 1;
  }
  return preset;
}

}  // namespace

bool runImageAutomatic(FrameSettings& frame, const PreviewPictures& pictures,
                       const AutomaticConditions& conditions) {
  const AutomaticSettings& settings = conditions.settings;
  const bool isColor = frame.colorMode == FrameColorMode::color;
  const int type = conditions.call.preset ? motif::custom : int(frame.originalType);
  const HistogramRequest request{.marginPercent = settings.marginPercent,
                                 .lightness = isColor ? GreyValue16() : conditions.greyValue};
  const DibHistograms histograms = FrameHistogram(pictures, frame, request);
  if (pixelCount(histograms.luminance) == 0) return false;

  storeCurveFixpoints({}, frame);
  if (isColor) {
    setColorLevels(frame, histograms, type, conditions);
  } else {
    const Levels levels = ownLevels(histograms.luminance, pointRuleFor(histograms, type, conditions));
    frame.toneBlocks[0].shadow = toShort(levels.shadow);
    frame.toneBlocks[0].highlight = toShort(levels.highlight);
  }
  for (const int channel : editedChannels(frame)) {
    setShadowTarget(frame.toneBlocks[channel], settings.shadowTarget);
    setHighlightTarget(frame.toneBlocks[channel], settings.highlightTarget);
  }

  const Lightness lightness = describe(lightnessAfterLevels(frame, pictures, request, histograms.luminance));
  const MotifPreset sliders = slidersFor(type, lightness, conditions);
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.midtones = toShort(midtonesFor(lightness.mean, type, settings));
    block.midtoneMode = 0;
    for (std::size_t i = 0; i < motifSliders.size(); ++i) {
      if (sliders.isUsed[i]) block.*motifSliders[i] = sliders.values[i];
    }
  }
  return true;
}

void resetHighlightShadow(FrameSettings& frame, const std::array<std::int16_t, 2>& target,
                          const std::array<std::int16_t, 2>& range) {
  storeCurveFixpoints({}, frame);
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.shadow = 0;
    block.highlight = 255;
    block.outputMin = target[0];
    block.outputMax = target[1];
    block.compressionMin = range[0];
    block.compressionMax = range[1];
    block.midtones = 0;
    for (const auto slider : motifSliders) block.*slider = 0;
  }
}

bool hasAutoContrast(const AutomaticSettings& settings, const PictureFacts& picture) {
  return picture.mode.transparency ? settings.addsContrastToFilm : settings.addsContrast;
}
