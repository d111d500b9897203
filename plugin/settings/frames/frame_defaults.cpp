#include "settings/frames/frame_defaults.h"

#include <algorithm>

#include "settings/frames/frame_reset.h"
#include "settings/preferences.h"

namespace {

constexpr std::array<std::int16_t, 7> straightCurve{0, 32, 64, 128, 192, 224, 255};

ChannelCurveBlock defaultToneBlock(const std::array<std::int16_t, 2>& output,
                                   const std::array<std::int16_t, 2>& compression) {
  ChannelCurveBlock block;
  block.version = 1;
  block.inputLevels = block.outputLevels = straightCurve;
  block.highlight = 255;
  block.outputMin = output[0];
  block.outputMax = output[1];
  block.gamma = 1;
  block.compressionMin = compression[0];
  block.compressionMax = compression[1];
  return block;
}

void setDefaultTones(FrameSettings& frame, const PreferencesRecord& preferences, bool fixed) {
  constexpr std::array<std::int16_t, 2> full{0, 255};
  frame.toneBlocks.fill(fixed ? defaultToneBlock(full, full)
                              : defaultToneBlock(preferences.Internal_Target, preferences.Internal_Range));
  frame.toneAdjust = {};
  frame.fixpointPositions = {};
  frame.invert = 0;
  frame.globalCorrectionSetting = 7;
  frame.histogramSetting = preferences.Auto_ColourCase_Remove;
  frame.imageExposure = 0;
  frame.imageWhiteBalance = 0;
  frame.imageSaturation = 0;
  frame.rawLuminanceSmoothing = 0;
  frame.rawColorNoiseReduction = 0;
}

void setDefaultColors(FrameSettings& frame, const PreferencesRecord& preferences, bool fixed) {
  frame.colorBlockSize = 88;
  frame.cm6SectorBytes = preferences.Internal_Saturation;
  if (fixed) frame.cm6SectorBytes = {};
  frame.cm6SectorExtras = {};
  std::ranges::copy(preferences.Internal_CM6Matrix, frame.cm6Gains.begin());
  frame.colorMatrix = preferences.Internal_Matrix;
  frame.sixColorShift = {};
  frame.selectiveKind = preferences.Internal_CM_Type_Used;
  frame.cm12Values = preferences.Internal_CM12Matrix;
  frame.maskName[0] = 0;
  frame.colorLayers = defaultColorLayers();
}

void setDefaultSharpening(FrameSettings& frame, const PreferencesRecord& preferences,
                          const FrameSurroundings& surroundings, bool fixed) {
  frame.lineArtScreen = preferences.Special_Half_Toning;
  frame.filterReserve[0] = 0;
  frame.filterReserve[1] = 3;
  frame.filterMode = surroundings.sharpensItself ? EblFilterMode::autoSharpen : EblFilterMode::unsharpMask;
  if (fixed) frame.filterMode = EblFilterMode::none;
  frame.usmThreshold = 10;
  frame.usmStrength = 50;
  frame.usmSharpenUpTo = 100;
  frame.usmSoftShadows = 0;
  frame.usmRadiusClass = 0;
  frame.usmLightEdge = frame.usmDarkEdge = 50;
  frame.usmOversharpen = 20;
  frame.sharpenParamA = 50;
  frame.sharpenParamB = 15;
  frame.adaptiveContrastOn = 0;
  frame.adaptiveContrastAmount = 50;
  frame.adaptiveContrastLights = frame.adaptiveContrastShadows = 25;
  frame.inScanFilter = 0;
  frame.descreenFlag = 1;
  frame.autoDescreen = frame.autoDescreenIntense = 0;
  frame.descreenSensitivity = frame.descreenAdaptation = 50;
  frame.descreenKeepEdges = frame.descreenKeepText = 0;
}

void setDefaultSize(FrameSettings& frame, const PreferencesRecord& preferences,
                    const FrameSurroundings& surroundings) {
  const auto toShort = [](double value) {
    return static_cast<std::int16_t>(std::clamp(value, 1.0, 32767.0));
  };
  constexpr std::int16_t ruling = 152;
  frame.setUprightRect({0, 0, surroundings.imageWidth, surroundings.imageHeight});
  frame.qualityFactor = preferences.General_Q_Factor;
  frame.screenRuling = ruling;
  frame.resolution = toShort(ruling * frame.qualityFactor);
  if (surroundings.imageResolution) {
    frame.resolution = toShort(*surroundings.imageResolution);
    frame.screenRuling = toShort(frame.resolution / frame.qualityFactor + 0.5);
  }
  frame.inputScreen = frame.screenRuling;
  frame.bitDepth = 8;
  frame.colorMode = FrameColorMode::color;
  frame.keepPixelCount = 0;
  frame.scaleX = frame.scaleY = 100;
  frame.flipX = surroundings.flipX;
  frame.flipY = surroundings.flipY;
  frame.quarterTurns = surroundings.quarterTurns;
}

/// What a frame asks of its source.
void setDefaultSourceSettings(FrameSettings& frame, const FrameSurroundings& surroundings) {
  frame.sourceResolutionX = frame.sourceResolutionY = 200;
  frame.stepScaleXByte = frame.stepScaleYByte = 100;
  frame.stepScaleXPercent = frame.stepScaleYPercent = 100;
  frame.scaleXFixed = frame.scaleYFixed = 100 << 16;
  frame.focusMode = surroundings.focuses ? FocusMode::autoAtCenter : FocusMode::none;
  frame.focusPoint = surroundings.focusPoint;
  frame.useCalibration = surroundings.useCalibration;
  frame.sourceParamA = 0;
}

void setDefaultFilm(FrameSettings& frame, const FrameSurroundings& surroundings) {
  frame.originalType = 0;
  frame.filmExposure = 0.5f;
  frame.filmMakerCode = storedFilmMaker(surroundings.filmMaker);
  frame.filmChannelGains.fill(1);
  frame.filmMode = 1;
}

void setDefaultRetouching(FrameSettings& frame, const FrameSurroundings& surroundings) {
  frame.defectRemovalMode = DefectRemovalMode::off;
  frame.defectSettings = defaultDefectLayers(surroundings.infrared);
  frame.redEyeMaskName[0] = 0;
  frame.redEyeStrength = 25;
  frame.redEyeSoftness = 30;
  frame.cloneRecordId = 0;
}

}  // namespace

void setDefaultFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences,
                             const FrameSurroundings& surroundings, bool fixed) {
  frame.version = FrameSettings::currentVersion;
  setDefaultSize(frame, preferences, surroundings);
  setDefaultTones(frame, preferences, fixed);
  setDefaultColors(frame, preferences, fixed);
  setDefaultSharpening(frame, preferences, surroundings, fixed);
  setDefaultFilm(frame, surroundings);
  setDefaultRetouching(frame, surroundings);
  if (!fixed) setDefaultSourceSettings(frame, surroundings);
  frame.fastScan = fixed ? preferences.Special_Fast_Prescan : preferences.Special_Fast_Scan;
  frame.toolButtonState = surroundings.toolButtonState;
  frame.toolButtonCounter = 0;
  frame.hasName = 0;
  frame.name[0] = 0;
  frame.multiSamplingLevel = 0;
  frame.multiExposure = 0;
  frame.rawOutput = 0;
  frame.keepInfrared = 0;
  frame.iptcRecordId = 0;
}

void setDefaultFrameSettings(FrameSettings& frame, const FrameSurroundings& surroundings, bool fixed) {
  setDefaultFrameSettings(frame, PreferencesRecord(), surroundings, fixed);
}

void initFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences,
                       const FrameSurroundings& surroundings, const ApplySettingsSet& applySettingsSet,
                       bool fullSize) {
  const std::int32_t chosen = preferences.Internal_defaultSettingRsrcId;
  if (chosen == 0 || !applySettingsSet(chosen, frame)) {
    setDefaultFrameSettings(frame, preferences, surroundings, false);
  } else if (fullSize) {
    frame.setUprightRect({0, 0, surroundings.imageWidth, surroundings.imageHeight});
  }
}

void resetFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences) {
  const std::uint8_t invert = frame.invert;
  setDefaultTones(frame, preferences, false);
  setDefaultColors(frame, preferences, false);
  frame.invert = invert;
  frame.curveBaseOutputs = {};
  frame.adaptiveContrastOn = 0;
  frame.originalType = 0;
}

DefectRemovalSettings defaultDefectLayer(bool infrared) {
  DefectRemovalSettings layer;
  layer.inUse = 1;
  layer.softwareRemoval = !infrared;
  layer.intensity = 100;
  layer.correctionExtent = 1;
  layer.defectSize = 1;
  layer.detection = 25;
  layer.scratchWidth = 5;
  layer.scratchContrast = 5;
  layer.scratchLength = 30;
  layer.scratchContinuity = 4;
  layer.scratchType = 1;
  layer.scratchOrientation = ScratchOrientation::vertical;
  layer.infraredRemoval = infrared;
  layer.infraredThreshold = 12;
  layer.infraredExtent = 5;
  return layer;
}

DefectLayerBlock defaultDefectLayers(bool infrared) {
  DefectLayerBlock block{.layerCount = 1, .currentLayer = 1};
  block.layers[0] = defaultDefectLayer(infrared);
  return block;
}

ColorLayerSet defaultColorLayers() {
  ColorLayerSet set{.count = 1, .current = 1};
  set.layers[0].enabled = 1;
  set.layers[0].kind = SelectiveKind::sixSectors;
  return set;
}

std::array<char, 4> storedFilmMaker(std::string_view code) {
  std::array<char, 4> stored{};
  for (std::size_t i = 0; i < std::min(code.size(), stored.size()); ++i) stored[3 - i] = code[i];
  return stored;
}
