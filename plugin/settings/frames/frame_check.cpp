#include "settings/frames/frame_check.h"

#include <algorithm>
#include <cmath>

#include "platform/byte_reader.h"
#include "platform/record_text.h"
#include "settings/frames/frame_defaults.h"

namespace {

/// Puts a value into its range, and one that is not a number to `fallback`.
template <class Number>
void limit(Number& value, Number low, Number high, Number fallback) {
  value = std::isnan(value) ? fallback : std::clamp(value, low, high);
}

template <class Integer>
void limit(Integer& value, int low, int high) {
  value = static_cast<Integer>(std::clamp<int>(value, low, high));
}

template <class Integers>
void limitAll(Integers& values, int low, int high) {
  for (auto& value : values) limit(value, low, high);
}

template <class... Flags>
void limitFlags(Flags&... flags) {
  ((flags = flags != 0), ...);
}

template <class Choice>
void limitChoice(Choice& choice, Choice last, Choice fallback) {
  if (choice < Choice{} || choice > last) choice = fallback;
}

/// Ends the text inside its field and turns old texts into UTF-8.
template <std::size_t size>
void repairText(char (&text)[size]) {
  textToField(textFromField(text), text);
}

/// Far more than any picture has, and small enough for all arithmetic with pixels.
constexpr double longest = 10'000;

void repairRect(DoubleRect& rect) {
  limit(rect.x, -longest, longest, 0.0);
  limit(rect.y, -longest, longest, 0.0);
  limit(rect.width, 0.0, longest, 0.0);
  limit(rect.height, 0.0, longest, 0.0);
}

template <class Points>
void repairPoints(Points& points) {
  for (DoublePoint& point : points) {
    limit(point.x, -longest, longest, 0.0);
    limit(point.y, -longest, longest, 0.0);
  }
}

void repairGeometry(FrameSettings& frame) {
  DoubleRect scan = frame.scanRect();
  repairRect(scan);
  frame.setScanRect(scan);
  repairRect(frame.frameRect);
  if (!(std::abs(frame.rotationAngle) <= 6.3f)) frame.rotationAngle = 0;
  fitFrameIntoScanRect(frame);
  frame.quarterTurns &= 3;
  limitFlags(frame.flipX, frame.flipY);
  repairRect(frame.focusPoint);
  repairPoints(frame.it8Corners);
}

/// It is given in percent; `scaleXFixed` and `scaleYFixed` hold no more.
constexpr int largestScale = 32767;
constexpr float smallestScale = 0.01f;

void repairScale(float& scale, std::uint16_t oldPercent) {
  if (!(scale >= smallestScale)) scale = oldPercent > 0 ? oldPercent : 100;
  scale = std::min<float>(scale, largestScale);
}

void repairSize(FrameSettings& frame) {
  if (!(frame.qualityFactor >= 1.0 / 32767)) frame.qualityFactor = 1;
  frame.qualityFactor = std::min(frame.qualityFactor, 100.0);
  limit(frame.screenRuling, 1, 32767);
  limit(frame.inputScreen, 1, 32767);
  limit(frame.resolution, 1, 32767);
  if (frame.bitDepth != 1 && frame.bitDepth != 16) frame.bitDepth = 8;
  if (!isColorFrame(frame)) frame.colorMode = FrameColorMode::oneChannel;
  repairScale(frame.scaleX, frame.legacyScaleXPercent);
  repairScale(frame.scaleY, frame.legacyScaleYPercent);
  limit<double>(frame.effectiveScaleX, 0, largestScale, 100);
  limit<double>(frame.effectiveScaleY, 0, largestScale, 100);
  limitFlags(frame.keepPixelCount, frame.rawOutput, frame.keepInfrared);
}

/// A range that is too narrow to work with becomes the full one.
void repairRange(std::int16_t& low, std::int16_t& high) {
  limit(low, 0, 255);
  limit(high, 0, 255);
  if (high - low < 10) low = 0, high = 255;
}

void repairToneBlock(ChannelCurveBlock& block) {
  block.version = 1;
  // The outputs have no limits: they are what the sliders turn into the levels that the user has set.
  repairCurveInputs(block);
  limit(block.shadow, 0, 235);
  limit(block.highlight, block.shadow + 20, 255);
  repairRange(block.outputMin, block.outputMax);
  repairRange(block.compressionMin, block.compressionMax);
  limit(block.gamma, 0.1, 10.0, 1.0);
  limit(block.contrast, -50, 50);
  limit(block.brightness, -100, 100);
  limit(block.midtones, -20, 20);
  limit(block.highlights, -50, 50);
  limit(block.shadows, -50, 50);
  limitFlags(block.midtoneMode);
}

void repairFixpoints(FrameSettings& frame) {
  repairPoints(frame.fixpointPositions);
  for (ChannelCurveBlock& block : frame.toneBlocks) {
    for (std::size_t i = 0; i < block.fixpointLevels.size(); ++i) {
      CurveFixpoint& levels = block.fixpointLevels[i];
      if (frame.fixpointPositions[i] == DoublePoint()) levels = {};
      limit(levels.input, 0, 255);
      limit(levels.output, 0, 255);
    }
  }
}

void repairTones(FrameSettings& frame) {
  for (ChannelCurveBlock& block : frame.toneBlocks) repairToneBlock(block);
  repairFixpoints(frame);
  for (auto& points : frame.toneAdjust) limitAll(points, -255, 255);
  limitFlags(frame.invert, frame.colorChangedFlag, frame.curveChangedFlag, frame.levelsChangedFlag,
             frame.toneAdjustChangedFlag);
  limit(frame.globalCorrectionSetting, 0, 7);
  limit(frame.histogramSetting, 0, 100);
  limit(frame.imageExposure, -50, 50);
  limit(frame.imageWhiteBalance, -50, 50);
  limit(frame.imageSaturation, -50, 50);
  limit(frame.rawLuminanceSmoothing, 0, 100);
  limit(frame.rawColorNoiseReduction, 0, 100);
}

constexpr int largestGridValue = 999;

void repairColors(FrameSettings& frame) {
  frame.colorBlockSize = 88;
  limitAll(frame.cm6Gains, -largestGridValue, largestGridValue);
  limitAll(frame.cm12Values, -largestGridValue, largestGridValue);
  limitAll(frame.sixColorShift, -largestGridValue, largestGridValue);
  limitChoice(frame.selectiveKind, SelectiveKind::twelveSectors, SelectiveKind::twelveSectors);
  repairText(frame.maskName);

  if (frame.colorLayers.count < 1) frame.colorLayers = defaultColorLayers();
  limit(frame.colorLayers.count, 1, 4);
  limit(frame.colorLayers.current, 1, frame.colorLayers.count);
  for (ColorLayer& layer : frame.colorLayers.layers) {
    limitFlags(layer.enabled);
    limitChoice(layer.kind, SelectiveKind::twelveSectors, SelectiveKind::twelveSectors);
    repairText(layer.maskName);
    limitAll(layer.sixSectorValues, -largestGridValue, largestGridValue);
    limitAll(layer.twelveSectorValues, -largestGridValue, largestGridValue);
  }
}

void repairSharpening(FrameSettings& frame) {
  limitChoice(frame.filterMode, EblFilterMode::autoDescreenKeepText, EblFilterMode::none);
  limit(frame.usmThreshold, 0, 100);
  limit(frame.usmStrength, 0, 500);
  limit(frame.usmSharpenUpTo, 0, 100);
  limit(frame.usmRadiusClass, 0, 2);
  limit(frame.usmLightEdge, 0, 100);
  limit(frame.usmDarkEdge, 0, 100);
  limit(frame.usmOversharpen, 0, 100);
  limit(frame.sharpenParamA, 0, 100);
  limit(frame.sharpenParamB, 0, 100);
  limitFlags(frame.usmSoftShadows, frame.fastScan);

  limit(frame.detectedScreen, 0.0, 1.0, 0.0);
  limit(frame.descreenValueA, 0, 32767);
  limit(frame.descreenValueB, 0, 33);
  if (frame.descreenSensitivity < 1) frame.descreenSensitivity = 50;
  limit(frame.descreenSensitivity, 1.f, 100.f, 50.f);
  limit(frame.descreenAdaptation, 0.f, 100.f, 50.f);
  limitFlags(frame.descreenFlag, frame.autoDescreen, frame.autoDescreenIntense, frame.descreenKeepEdges,
             frame.descreenKeepText, frame.inScanFilter);
  if (frame.filterMode == EblFilterMode::none) frame.inScanFilter = 0;

  limitFlags(frame.adaptiveContrastOn);
  limit(frame.adaptiveContrastAmount, 0, 100);
  limit(frame.adaptiveContrastLights, 0, 100);
  limit(frame.adaptiveContrastShadows, 1, 100);
}

void repairFilm(FrameSettings& frame) {
  limit(frame.filmExposure, 0.f, 1.f, 0.5f);
  for (FilmRange& range : frame.filmParameters) {
    limit(range.low, 0.f, 1.f, 0.f);
    limit(range.high, 0.f, 1.f, 1.f);
    if (range.low >= range.high) range = {0, 1};
  }
  for (float& gain : frame.filmChannelGains) limit(gain, 0.f, 100.f, 1.f);
  if (frame.filmChannelGains == std::array<float, 3>{}) frame.filmChannelGains.fill(1);
  limitFlags(frame.filmConversionFlag, frame.filmMode);
}

void repairRetouching(FrameSettings& frame) {
  limitChoice(frame.defectRemovalMode, DefectRemovalMode(6), DefectRemovalMode::off);
  DefectLayerBlock& defects = frame.defectSettings;
  const bool isCountSound = defects.layerCount >= 1 && defects.layerCount <= defects.layers.size() &&
                            defects.currentLayer >= 1 && defects.currentLayer <= defects.layerCount;
  if (!isCountSound) defects = defaultDefectLayers(usesInfrared(frame.defectRemovalMode));
  for (DefectRemovalSettings& layer : defects.layers) {
    limitFlags(layer.inUse);
    repairText(layer.maskName);
    if (layer.inUse) repairDefectLayer(layer);
  }
  repairText(frame.redEyeMaskName);
  limit(frame.redEyeStrength, 0, 100);
  limit(frame.redEyeSoftness, 0, 100);
  limitFlags(frame.cloneStrokesActive);
}

}  // namespace

void repairFrame(FrameSettings& frame) {
  frame.version = FrameSettings::currentVersion;
  repairGeometry(frame);
  repairSize(frame);
  repairTones(frame);
  repairColors(frame);
  repairSharpening(frame);
  repairFilm(frame);
  repairRetouching(frame);
  repairText(frame.name);
  limitFlags(frame.hasName, frame.useCalibration, frame.multiExposure);
  limitChoice(frame.focusMode, FocusMode::manualControl, FocusMode::none);
}

void fitFrameIntoScanRect(FrameSettings& frame) {
  const DoubleRect box = frame.scanRect();
  DoubleRect& rect = frame.frameRect;
  // Frames are drawn in whole pixels of the preview, so both rectangles may be a little off.
  const double slack = 0.02 * std::max(box.width, box.height) + 1e-6;
  const double cosine = std::abs(std::cos(frame.rotationAngle)),
               sine = std::abs(std::sin(frame.rotationAngle));
  const double width = rect.width * cosine + rect.height * sine,
               height = rect.width * sine + rect.height * cosine;
  if (rect.width > 0 && rect.height > 0 && (width > box.width + slack || height > box.height + slack)) {
    const double factor = std::min(box.width / width, box.height / height);
    rect.x += rect.width * (1 - factor) / 2;
    rect.y += rect.height * (1 - factor) / 2;
    rect.width *= factor;
    rect.height *= factor;
  }
  if (frame.rotationAngle == 0 || !canBeTurned(frame) || !(rect.width > 0 && rect.height > 0))
    return frame.setUprightRect(box);

  const double left = box.x + (box.width - rect.width) / 2, top = box.y + (box.height - rect.height) / 2;
  if (std::abs(rect.x - left) > slack || std::abs(rect.y - top) > slack) rect.x = left, rect.y = top;
  repairRect(rect);
  frame.rotationBox = box;
}

void repairCurveInputs(ChannelCurveBlock& block) {
  // The logarithmic mid-tones move the inner points to the left, so their stored inputs may lie this far
  // ahead.
  constexpr int lead = 15;
  int highest = 0;
  for (std::int16_t& level : block.inputLevels) {
    const bool isEnd = &level == &block.inputLevels.front() || &level == &block.inputLevels.back();
    if (level < highest - lead) level = std::int16_t(highest);
    limit(level, 0, isEnd ? 255 : 255 + lead);
    highest = std::max<int>(highest, level);
  }
}

std::optional<FrameSettings> readFrameRecord(std::span<const std::byte> record) {
  FrameSettings frame;
  if (record.size() != sizeof frame) return std::nullopt;
  ByteReader(record).record(frame);
  if (frame.version != FrameSettings::currentVersion) return std::nullopt;
  repairFrame(frame);
  return frame;
}

void repairDefectLayer(DefectRemovalSettings& layer) {
  limit(layer.intensity, 1, 100);
  limit(layer.correctionExtent, 0, 4);
  limit(layer.defectSize, 1, 12);
  limit(layer.detection, 1, 100);
  limitChoice(layer.defectType, DefectType::white, DefectType::all);
  limit(layer.scratchWidth, 1, 10);
  limit(layer.scratchContrast, 1, 50);
  limit(layer.scratchLength, 5, 200);
  limit(layer.scratchContinuity, 0, 10);
  limitChoice(layer.scratchOrientation, ScratchOrientation::vertical, ScratchOrientation::vertical);
  limit(layer.infraredThreshold, 1, 20);
  limit(layer.infraredExtent, 1, 10);
  limitFlags(layer.softwareRemoval, layer.elongatedScratches, layer.scratchType, layer.infraredRemoval);
}
