#include "autodetect/image_automatic.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "tonal/cast_removal.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/frame_histogram.h"
#include "tonal/point_pipettes.h"

namespace {

using Counts = DibHistograms::Counts;

/// Of the pixels; so few may always lie beyond a point, so that no speck decides.
constexpr double speckShare = 0.0001;
/// Points are never closer, so that an empty sheet doesn't turn into noise.
constexpr int smallestRange = 64;
constexpr int middleGrey = 118;
/// The mid-tone slider moves middle grey by 32 levels in its 20 steps.
constexpr double midtoneStepsPerLevel = 20.0 / 32;
constexpr int largestMidtones = 20;
/// The percentages that the options hold offsets from.
constexpr double baseLightFactor = -30, baseShadowFactor = 30;
/// A picture whose lightness deviates less gets contrast.
constexpr double wantedDeviation = 55;
constexpr int largestAutoContrast = 15;

struct Levels {
  int shadow = 0, highlight = 255;
};

struct Threshold {
  int value = 0;  ///< tenths of a percent, or levels
  bool isLevels = false;
};

double pixelCount(const Counts& counts) {
  return std::accumulate(counts.begin(), counts.end(), 0.0);
}

/// How many levels the point lies from the end at which `first` stands.
template <class Iterator>
int depthOfPoint(Iterator first, double pixels, Threshold threshold) {
  const int value = std::max(threshold.value, 0);
  const double allowed = pixels * std::max(speckShare, threshold.isLevels ? 0 : value / 1000.0);
  int depth = 0;
  for (double beyond = first[0]; beyond <= allowed && depth < 255;) beyond += first[++depth];
  return std::min(depth + (threshold.isLevels ? value : 0), 255);
}

Levels movedApart(Levels levels) {
  const int missing = smallestRange - (levels.highlight - levels.shadow);
  if (missing <= 0) return levels;
  const int shadow = std::clamp(levels.shadow - missing / 2, 0, 255 - smallestRange);
  return {shadow, shadow + smallestRange};
}

Levels ownLevels(const Counts& counts, int type, const AutomaticConditions& conditions) {
  const PreferencesRecord& options = conditions.preferences;
  const bool isRaw = conditions.picture.isCameraRaw;
  const Threshold black{isRaw ? options.Auto_Threshold_Black_WM : options.Auto_Threshold_Black,
                        options.Auto_Use_Level_Thr_Black};
  const Threshold white{isRaw ? options.Auto_Threshold_White_WM : options.Auto_Threshold_White,
                        options.Auto_Use_Level_Thr_White};
  const double pixels = pixelCount(counts);
  return movedApart({type == motif::snow ? 0 : depthOfPoint(counts.begin(), pixels, black),
                     type == motif::night ? 255 : 255 - depthOfPoint(counts.rbegin(), pixels, white)});
}

CastFlags castFlagsOf(int type, const AutomaticConditions& conditions) {
  const AutomaticCall& call = conditions.call;
  if (call.fullCastRemoval) return {};
  if (call.preset) return call.preset->cast;
  return getMotifAutoFlags(type, conditions.userMotifs,
                           conditions.preferences.Auto_No_ColourCase_Remove != call.invertsCastOption);
}

/// Each channel goes its degree of the way from the common points to its own.
void setColorLevels(FrameSettings& frame, const DibHistograms& histograms, int type,
                    const AutomaticConditions& conditions) {
  const std::array own{ownLevels(histograms.red, type, conditions),
                       ownLevels(histograms.green, type, conditions),
                       ownLevels(histograms.blue, type, conditions)};
  const Levels common{std::ranges::min(own, {}, &Levels::shadow).shadow,
                      std::ranges::max(own, {}, &Levels::highlight).highlight};
  const CastFlags cast = castFlagsOf(type, conditions);
  const int degree = conditions.call.fullCastRemoval
                         ? 100
                         : std::min<int>(conditions.preferences.Auto_ColourCase_Remove, 100);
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
int midtonesFor(double mean, int type, const PreferencesRecord& options) {
  const bool isDark = mean < middleGrey;
  if (type == (isDark ? motif::night : motif::snow)) return 0;
  double percent = isDark ? -(baseLightFactor + options.Auto_MiddleFactor_Light)
                          : baseShadowFactor + options.Auto_MiddleFactor_Shadow;
  percent = percent > 0 ? std::min(percent, 100.0) : 0;
  if (isDark && type == motif::evening) percent /= 2;
  const auto steps = int(std::lround(percent / 100 * (mean - middleGrey) * midtoneStepsPerLevel));
  return std::clamp(steps, -largestMidtones, largestMidtones);
}

MotifPreset slidersFor(int type, double deviation, const AutomaticConditions& conditions) {
  MotifPreset preset =
      conditions.call.preset.value_or(getMotifPreset(type, conditions.userMotifs).value_or(MotifPreset{}));
  std::int16_t& contrast = preset.values[MotifPreset::contrast];
  std::uint8_t& usesContrast = preset.isUsed[MotifPreset::contrast];
  if (hasAutoContrast(conditions.preferences, conditions.picture) && (contrast == 0 || !usesContrast)) {
    contrast =
        toShort(std::clamp<long>(std::lround((wantedDeviation - deviation) / 2), 0, largestAutoContrast));
    usesContrast = 1;
  }
  return preset;
}

}  // namespace

bool runImageAutomatic(FrameSettings& frame, const PreviewPictures& pictures,
                       const AutomaticConditions& conditions) {
  const PreferencesRecord& options = conditions.preferences;
  const bool isColor = frame.colorMode == FrameColorMode::color;
  const int type = conditions.call.preset ? motif::custom : int(frame.originalType);
  HistogramRequest request{.marginPercent = options.Auto_AutoFrame_Inset};
  if (!isColor) {
    request.lightness = [&](int red, int green, int blue) {
      return conditions.grey.greyValueOfRgb<std::uint16_t>(red, green, blue);
    };
  }
  const DibHistograms histograms = FrameHistogram(pictures, frame, request);
  if (pixelCount(histograms.luminance) == 0) return false;

  storeCurveFixpoints({}, frame);
  if (isColor) {
    setColorLevels(frame, histograms, type, conditions);
  } else {
    const Levels levels = ownLevels(histograms.luminance, type, conditions);
    frame.toneBlocks[0].shadow = toShort(levels.shadow);
    frame.toneBlocks[0].highlight = toShort(levels.highlight);
  }
  for (const int channel : editedChannels(frame)) {
    setShadowTarget(frame.toneBlocks[channel], options.Auto_Shadow);
    setHighlightTarget(frame.toneBlocks[channel], options.Auto_Light);
  }

  const Lightness lightness = describe(lightnessAfterLevels(frame, pictures, request, histograms.luminance));
  const MotifPreset sliders = slidersFor(type, lightness.deviation, conditions);
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.midtones = toShort(midtonesFor(lightness.mean, type, options));
    block.midtoneMode = 0;
    for (std::size_t i = 0; i < motifSliders.size(); ++i) {
      if (sliders.isUsed[i]) block.*motifSliders[i] = sliders.values[i];
    }
  }
  return true;
}

void resetHighlightShadow(FrameSettings& frame, const PreferencesRecord& preferences) {
  storeCurveFixpoints({}, frame);
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.shadow = 0;
    block.highlight = 255;
    block.outputMin = preferences.Internal_Target[0];
    block.outputMax = preferences.Internal_Target[1];
    block.compressionMin = preferences.Internal_Range[0];
    block.compressionMax = preferences.Internal_Range[1];
    block.midtones = 0;
    for (const auto slider : motifSliders) block.*slider = 0;
  }
}

bool hasAutoContrast(const PreferencesRecord& preferences, const PictureFacts& picture) {
  return picture.mode.transparency ? preferences.Auto_Contrast_Transp : preferences.Auto_Contrast;
}
