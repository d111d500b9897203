#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "platform/geometry.h"

// The records in this file are stored byte for byte: in frame lists, settings sets, job files and on the
// clipboard. Every field keeps its place and width. Flags are bytes that hold 0 or 1. Texts end with a zero
// byte.

template <std::size_t size>
using ReservedBytes = std::array<std::uint8_t, size>;

/// Levels of one curve fixpoint.
struct CurveFixpoint {
  std::int16_t input = 0, output = 0;
  bool operator==(const CurveFixpoint&) const = default;
};

/// Tonal correction of one channel; all levels are 0 to 255, for 16-bit pictures too.
struct ChannelCurveBlock {
  std::int32_t version = 0;  ///< 1
  std::array<std::int16_t, 7> inputLevels{};
  std::array<std::int16_t, 7> outputLevels{};
  std::int16_t shadow = 0;     ///< input level that becomes `outputMin`
  std::int16_t highlight = 0;  ///< input level that becomes `outputMax`, at least 20 above `shadow`
  std::int16_t outputMin = 0, outputMax = 0;
  double gamma = 0;
  std::int16_t contrast = 0;     ///< percent, -50 to 50
  std::int16_t brightness = 0;   ///< levels, -100 to 100
  std::int16_t midtones = 0;     ///< -20 to 20
  std::int16_t highlights = 0;   ///< contrast of the two points next to white, -50 to 50
  std::int16_t shadows = 0;      ///< contrast of the two points next to black, -50 to 50
  std::uint8_t midtoneMode = 0;  ///< 0 normal, 1 logarithmic
  std::uint8_t reserved59 = 0;
  std::int16_t compressionMin = 0, compressionMax = 0;  ///< output levels of the lowest and the highest input
  std::array<CurveFixpoint, 4> fixpointLevels{};
  ReservedBytes<40> reserved80{};

  bool operator==(const ChannelCurveBlock&) const = default;
};
static_assert(sizeof(ChannelCurveBlock) == 120);
static_assert(offsetof(ChannelCurveBlock, shadow) == 32 && offsetof(ChannelCurveBlock, gamma) == 40 &&
              offsetof(ChannelCurveBlock, compressionMin) == 60);

/// Which grid a selective colour correction uses.
enum class SelectiveKind : std::int32_t { unset = 0, sixSectors = 1, twelveSectors = 2 };

/// One selective colour correction, for the whole frame or for a mask. A grid holds six percentages (red,
/// green, blue, cyan, magenta, yellow) for each hue sector.
struct ColorLayer {
  std::int32_t enabled = 0;
  SelectiveKind kind = SelectiveKind::unset;  ///< anything but `sixSectors` means twelve
  char maskName[256] = {};                    ///< empty: the whole frame
  std::array<std::int16_t, 36> sixSectorValues{};
  std::array<std::int16_t, 72> twelveSectorValues{};

  bool operator==(const ColorLayer&) const = default;
};
static_assert(sizeof(ColorLayer) == 480 && offsetof(ColorLayer, sixSectorValues) == 264);

struct ColorLayerSet {
  std::int16_t count = 0;    ///< layers in use, 1 to 4
  std::int16_t current = 0;  ///< the layer being edited, 1 to `count`
  std::array<ColorLayer, 4> layers{};

  bool operator==(const ColorLayerSet&) const = default;
};
static_assert(sizeof(ColorLayerSet) == 1924);

enum class DefectType : std::int32_t { all = 0, black = 1, white = 2 };
enum class ScratchOrientation : std::int32_t { horizontal = 0, vertical = 1 };

/// One layer of dust and scratch removal, for the whole frame or for a mask.
struct DefectRemovalSettings {
  std::uint8_t inUse = 0;
  std::uint8_t softwareRemoval = 0;  ///< finds defects in the picture itself
  std::uint8_t elongatedScratches = 0;
  char maskName[64] = {};  ///< empty: the whole frame
  std::uint8_t reserved67 = 0;
  std::int32_t intensity = 0;         ///< 1 to 100
  std::int32_t correctionExtent = 0;  ///< 0 to 4
  std::int32_t defectSize = 0;        ///< 1 to 12
  std::int32_t detection = 0;         ///< 1 to 100
  DefectType defectType = DefectType::all;
  std::int32_t scratchWidth = 0;       ///< 1 to 10
  std::int32_t scratchContrast = 0;    ///< 1 to 50
  std::int32_t scratchLength = 0;      ///< 5 to 200
  std::int32_t scratchContinuity = 0;  ///< 0 to 10
  std::uint8_t scratchType = 0;        ///< 0 black, 1 white
  ReservedBytes<3> reserved105{};
  ScratchOrientation scratchOrientation = ScratchOrientation::horizontal;
  std::uint8_t infraredRemoval = 0;  ///< finds defects in the infrared channel
  ReservedBytes<3> reserved113{};
  std::int32_t infraredThreshold = 0;  ///< 1 to 20
  std::uint16_t infraredExtent = 0;    ///< 1 to 10
  ReservedBytes<34> reserved122{};

  bool operator==(const DefectRemovalSettings&) const = default;
};
static_assert(sizeof(DefectRemovalSettings) == 156 && offsetof(DefectRemovalSettings, intensity) == 68 &&
              offsetof(DefectRemovalSettings, infraredThreshold) == 116);

struct DefectLayerBlock {
  std::uint16_t layerCount = 0;    ///< layers in use, 1 to 4
  std::uint16_t currentLayer = 0;  ///< the layer being edited, 1 to `layerCount`
  std::array<DefectRemovalSettings, 4> layers{};

  bool operator==(const DefectLayerBlock&) const = default;
};
static_assert(sizeof(DefectLayerBlock) == 628);

/// Channels of a delivered frame. The colour space of a colour frame is a preference.
enum class FrameColorMode : std::int32_t { oneChannel = 0, color = 2 };

enum class EblFilterMode : std::int8_t {
  none = 0,
  unsharpMask = 1,
  descreen = 2,
  descreenAndUnsharpMask = 3,
  autoSharpenLess = 4,
  autoSharpen = 5,
  autoSharpenMore = 6,
  tolx = 7,  ///< removal of grain and noise
  tolxAndUnsharpMask = 8,
  autoSharpenLess2 = 9,
  autoSharpenLess3 = 10,
  autoSharpenMore2 = 11,
  autoSharpenMore3 = 12,
  autoDescreenIntense = 13,
  autoDescreen = 14,
  autoDescreenKeepText = 15,
};

enum class FocusMode : std::uint8_t {
  none = 0,
  autoAtCenter = 1,
  autoAtPoint = 2,
  manualSetting = 3,
  manualControl = 4
};

/// Values 2, 3 and 6 stand for other corrections.
enum class DefectRemovalMode : std::uint8_t {
  off = 0,
  layers = 1,
  infraredAutomatic = 4,
  infraredLayers = 5
};

constexpr bool usesInfrared(DefectRemovalMode mode) {
  return mode == DefectRemovalMode::infraredAutomatic || mode == DefectRemovalMode::infraredLayers;
}

/// Low and high end of a film channel, 0 to 1.
struct FilmRange {
  float low = 0, high = 0;
  bool operator==(const FilmRange&) const = default;
};

/// Everything about one frame: which part of the picture is delivered, how large, and with which corrections.
/// Lengths are inches from the picture's top left corner, resolutions dots per inch, scales percent.
struct FrameSettings {
  static constexpr std::int32_t currentVersion = 8;

  std::int32_t version = currentVersion;
  std::int32_t colorBlockSize = 0;              ///< 88: bytes of colour settings from `cm6SectorBytes` on
  std::array<std::int8_t, 6> cm6SectorBytes{};  ///< saturation of the six hue sectors
  std::array<std::uint8_t, 6> cm6SectorExtras{};
  std::array<std::int16_t, 36> cm6Gains{};  ///< six-sector grid being edited
  ReservedBytes<4> reserved92{};
  ReservedBytes<766> reserved96{};

  // Size of the delivered picture.
  std::uint16_t sourceResolutionX = 0, sourceResolutionY = 0;  ///< steps of the source's table
  std::uint8_t stepScaleXByte = 0, stepScaleYByte = 0;  ///< low bytes of `stepScaleXPercent`, `...Y...`
  ReservedBytes<4> reserved868{};
  std::uint16_t pixelWidth = 0, pixelHeight = 0;
  ReservedBytes<4> reserved876{};
  double scanLeft = 0, scanTop = 0, scanWidth = 0, scanHeight = 0;  ///< upright box around the frame
  double qualityFactor = 0;                                         ///< `resolution` / `screenRuling`
  std::int16_t screenRuling = 0;                                    ///< lines per inch of the intended print
  std::int16_t resolution = 0;
  std::uint16_t legacyScaleXPercent = 0, legacyScaleYPercent = 0;  ///< from records before version 6
  std::uint8_t bitDepth = 0;                                       ///< 1 (line art), 8 or 16
  ReservedBytes<3> reserved929{};
  FrameColorMode colorMode = FrameColorMode::oneChannel;

  // Sharpening and descreening.
  std::uint8_t lineArtScreen = 0;
  ReservedBytes<3> filterReserve{};  ///< travels with the filter settings
  EblFilterMode filterMode = EblFilterMode::none;
  std::int8_t usmThreshold = 0;        ///< tenths of a percent, 0 to 100
  std::int16_t usmStrength = 0;        ///< percent, 0 to 500
  std::int16_t usmSharpenUpTo = 0;     ///< tonal limit in percent
  std::int16_t filterReserveWord = 0;  ///< travels with the filter settings
  std::uint8_t usmSoftShadows = 0;
  std::uint8_t fastScan = 0;
  ReservedBytes<2> reserved950{};

  // Tones.
  std::array<ChannelCurveBlock, 4> toneBlocks{};  ///< master, red, green, blue
  std::array<std::int8_t, 9> colorMatrix{};       ///< row by row, in units of 1/32
  std::uint8_t invert = 0;
  std::uint8_t colorChangedFlag = 0;   ///< the colour correction does something
  std::uint8_t curveChangedFlag = 0;   ///< a tone curve does something
  std::uint8_t levelsChangedFlag = 0;  ///< shadow, highlight or an output range does something
  FocusMode focusMode = FocusMode::none;
  ReservedBytes<2> reserved1446{};
  DoubleRect focusPoint;

  // Orientation: turned first, then mirrored.
  std::uint8_t flipX = 0, flipY = 0;
  std::int16_t quarterTurns = 0;  ///< clockwise, 0 to 3

  std::uint8_t useCalibration = 0;
  std::uint8_t toneAdjustChangedFlag = 0;          ///< `toneAdjust` does something
  std::uint8_t usmRadiusClass = 0;                 ///< 0 to 2 for a mask of 3, 5 or 7 pixels
  std::uint8_t originalType = 0;                   ///< 0 to 11 are built in, higher ones are the user's
  std::int16_t usmLightEdge = 0, usmDarkEdge = 0;  ///< percent
  std::int16_t stepScaleXPercent = 0, stepScaleYPercent = 0;  ///< in whole steps of the source
  std::int32_t sourcePixelLeft = 0, sourcePixelTop = 0;
  std::uint8_t hasName = 0;
  std::uint8_t keepPixelCount = 0;  ///< the picture's own resolution at 100 percent
  std::int16_t sourceParamA = 0;
  char name[48] = {};
  std::int16_t sourceParamB = 0;
  DefectRemovalMode defectRemovalMode = DefectRemovalMode::off;
  std::uint8_t multiSamplingLevel = 0;            ///< entry of the source's table, 0 = off
  std::int32_t scaleXFixed = 0, scaleYFixed = 0;  ///< percent with 16 binary places
  std::int16_t sharpenParamA = 0;                 ///< strength of grain removal, percent
  std::int16_t sharpenParamB = 0;                 ///< threshold of grain removal, percent
  std::int16_t sharpenParamC = 0;
  std::int16_t filmProfileId = 0;  ///< 0 = none
  float filmExposure = 0;          ///< 0.5 is neutral
  float scaleX = 0, scaleY = 0;
  std::array<std::int16_t, 6> sixColorShift{};
  std::uint8_t toolButtonState = 0;  ///< main window button 1208
  ReservedBytes<9> reserved1601{};
  std::uint8_t rawLuminanceSmoothing = 0;  ///< 0 to 100
  std::int8_t imageExposure = 0;           ///< -50 to 50
  SelectiveKind selectiveKind = SelectiveKind::unset;
  std::array<std::int16_t, 72> cm12Values{};  ///< twelve-sector grid being edited
  char maskName[64] = {};                     ///< correction mask, empty = none
  std::int16_t inputScreen = 0;               ///< screen ruling of a printed original
  /// How far the global correction moves the curve points of each tone block. The end points stay.
  std::array<std::array<std::int16_t, 7>, 4> toneAdjust{};
  std::array<std::array<std::int16_t, 7>, 4> curveBaseOutputs{};  ///< levels that `toneAdjust` is added to
  std::uint8_t globalCorrectionSetting = 0;  ///< bits: quarter tones, half tones, three-quarter tones
  std::uint8_t histogramSetting = 0;         ///< colour cast removal, percent
  std::int16_t imageWhiteBalance = 0;        ///< -50 to 50
  ReservedBytes<10> reserved1942{};
  std::array<DoublePoint, 4> fixpointPositions{};  ///< (0, 0) = not set

  std::array<FilmRange, 4> filmParameters{};  ///< master, red, green, blue
  std::uint8_t filmConversionFlag = 0;
  std::uint8_t rawOutput = 0;  ///< deliver the picture uncorrected
  ReservedBytes<26> reserved2050{};
  ColorLayerSet colorLayers;
  ReservedBytes<452> reserved4000{};

  char redEyeMaskName[64] = {};                         ///< empty = none
  std::uint8_t redEyeStrength = 0, redEyeSoftness = 0;  ///< percent
  ReservedBytes<2> reserved4518{};
  std::int32_t iptcRecordId = 0;            ///< below 128 = none
  std::int8_t imageSaturation = 0;          ///< -50 to 50
  std::uint8_t rawColorNoiseReduction = 0;  ///< 0 to 100
  std::int16_t usmOversharpen = 0;          ///< percent
  std::array<DoublePoint, 4> it8Corners{};  ///< where the calibration target lies
  std::uint8_t cloneStrokesActive = 0;
  ReservedBytes<3> reserved4593{};
  std::int32_t cloneRecordId = 0;  ///< below 128 = none

  std::uint8_t adaptiveContrastOn = 0;
  std::uint8_t adaptiveContrastAmount = 0;   ///< percent
  std::uint8_t adaptiveContrastLights = 0;   ///< how far the shadows reach that are lifted, percent
  std::uint8_t adaptiveContrastShadows = 0;  ///< colour that is kept, 1 to 100 percent
  std::array<char, 4> filmMakerCode{};       ///< last character first
  DefectLayerBlock defectSettings;
  ReservedBytes<4> reserved5236{};

  std::uint8_t inScanFilter = 0;  ///< the descreening run comes before delivery
  std::uint8_t descreenFlag = 0;  ///< 1 normal, 0 intensive filter sizes
  ReservedBytes<6> reserved5242{};
  double detectedScreen = 0;             ///< screen frequency relative to the scan resolution
  std::uint8_t autoDescreen = 0;         ///< sharpen after the descreening run
  std::uint8_t autoDescreenIntense = 0;  ///< find the screen frequency in the picture
  ReservedBytes<2> reserved5258{};
  std::int32_t descreenValueA = 0;  ///< scan resolution that `detectedScreen` belongs to
  std::int32_t descreenValueB = 0;  ///< filter size
  ReservedBytes<4> reserved5268{};
  float descreenSensitivity = 0, descreenAdaptation = 0;  ///< 0 to 100
  std::uint8_t descreenKeepEdges = 0, descreenKeepText = 0;
  ReservedBytes<2> reserved5282{};

  std::array<float, 3> filmChannelGains{};
  std::int32_t filmMode = 0;
  std::uint8_t multiExposure = 0;
  ReservedBytes<1> reserved5301{};
  std::uint16_t chosenNumber = 0;  ///< from 1, when the user has sorted the frames
  /// What an automatic has found, see `found_values.h`.
  std::uint64_t foundTonesMark = 0, foundTonesOrigin = 0, foundPlaceMark = 0;
  /// Of the file, when the frame was made. Other programs may change it, and with it all lengths.
  std::int32_t pictureResolution = 0;  ///< 0 = not noted
  ReservedBytes<108> reserved5332{};

  double effectiveScaleX = 0, effectiveScaleY = 0;  ///< percent of `sourceResolutionX`, `...Y`
  DoubleRect frameRect;                             ///< the frame itself, before it is turned
  DoubleRect rotationBox;                           ///< upright box around the turned frame
  float rotationAngle = 0;                          ///< radians
  std::uint8_t keepInfrared = 0;
  std::uint8_t panelFlag = 0;
  std::int16_t toolButtonCounter = 0;     ///< main window button 1237
  std::uint64_t filmMeasurementMark = 0;  ///< see `isFilmMeasured`

  DoubleRect scanRect() const { return {scanLeft, scanTop, scanWidth, scanHeight}; }
  void setScanRect(const DoubleRect& rect) {
    scanLeft = rect.x, scanTop = rect.y, scanWidth = rect.width, scanHeight = rect.height;
  }
  /// The frame is `rect`, not turned.
  void setUprightRect(const DoubleRect& rect) {
    setScanRect(rect);
    frameRect = rotationBox = rect;
    rotationAngle = 0;
  }

  bool operator==(const FrameSettings&) const = default;
};

static_assert(sizeof(FrameSettings) == 5536 && std::is_trivially_copyable_v<FrameSettings>);
static_assert(offsetof(FrameSettings, sourceResolutionX) == 862 && offsetof(FrameSettings, scanLeft) == 880 &&
              offsetof(FrameSettings, bitDepth) == 928 && offsetof(FrameSettings, filterMode) == 940 &&
              offsetof(FrameSettings, toneBlocks) == 952 && offsetof(FrameSettings, colorMatrix) == 1432 &&
              offsetof(FrameSettings, focusPoint) == 1448 && offsetof(FrameSettings, originalType) == 1487);
static_assert(offsetof(FrameSettings, name) == 1508 && offsetof(FrameSettings, scaleXFixed) == 1560 &&
              offsetof(FrameSettings, scaleX) == 1580 && offsetof(FrameSettings, selectiveKind) == 1612 &&
              offsetof(FrameSettings, maskName) == 1760 &&
              offsetof(FrameSettings, curveBaseOutputs) == 1882 &&
              offsetof(FrameSettings, fixpointPositions) == 1952 &&
              offsetof(FrameSettings, filmParameters) == 2016);
static_assert(offsetof(FrameSettings, colorLayers) == 2076 &&
              offsetof(FrameSettings, redEyeMaskName) == 4452 &&
              offsetof(FrameSettings, it8Corners) == 4528 && offsetof(FrameSettings, cloneRecordId) == 4596 &&
              offsetof(FrameSettings, defectSettings) == 4608 &&
              offsetof(FrameSettings, inScanFilter) == 5240);
static_assert(offsetof(FrameSettings, detectedScreen) == 5248 && offsetof(FrameSettings, filmMode) == 5296 &&
              offsetof(FrameSettings, foundTonesMark) == 5304 &&
              offsetof(FrameSettings, effectiveScaleX) == 5440 &&
              offsetof(FrameSettings, frameRect) == 5456 && offsetof(FrameSettings, rotationAngle) == 5520);

/// The frame asks for the samples as the file has them, without any correction.
inline bool isUnprocessed(const FrameSettings& frame) {
  return frame.bitDepth == 16 && frame.rawOutput != 0;
}
inline bool isLineArt(const FrameSettings& frame) {
  return frame.bitDepth == 1;
}
/// Line art and frames that keep their infrared channel are always upright.
inline bool canBeTurned(const FrameSettings& frame) {
  return !isLineArt(frame) && !frame.keepInfrared;
}
/// Neither grey nor line art.
inline bool isColorFrame(const FrameSettings& frame) {
  return frame.colorMode == FrameColorMode::color && !isLineArt(frame);
}
