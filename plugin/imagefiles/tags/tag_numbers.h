#pragma once

#include <cstdint>
#include <string_view>

/// Numbers of the tags that the program itself reads or sets.
namespace Tag {
enum : std::uint16_t {
  interoperabilityIndex = 1,  ///< in the directory of `interoperabilityPointer`
  lastGps = 31,               ///< the tags of the GPS directory begin at 0
  newSubfileType = 254,
  subfileType = 255,
  imageWidth = 256,
  imageLength = 257,
  bitsPerSample = 258,
  compression = 259,
  photometric = 262,
  fillOrder = 266,
  documentName = 269,
  imageDescription = 270,
  stripOffsets = 273,
  orientation = 274,
  samplesPerPixel = 277,
  rowsPerStrip = 278,
  stripByteCounts = 279,
  xResolution = 282,
  yResolution = 283,
  planarConfiguration = 284,
  resolutionUnit = 296,
  transferFunction = 301,
  software = 305,
  dateTime = 306,
  artist = 315,
  predictor = 317,
  whitePoint = 318,
  primaryChromaticities = 319,
  tileWidth = 322,
  tileLength = 323,
  tileOffsets = 324,
  tileByteCounts = 325,
  extraSamples = 338,
  sampleFormat = 339,
  transferRange = 342,
  jpegData = 513,
  jpegDataLength = 514,
  chromaPositioning = 531,
  referenceBlackWhite = 532,
  copyright = 33432,
  iptc = 33723,
  imageResources = 34377,
  colorProfile = 34675,
  infraredPosition = 35243,  ///< of the infrared channel that the program adds to a scan
  dateTimeZone = 36880,
  componentsConfiguration = 37121,
  compressedBitsPerPixel = 37122,
  makerNote = 37500,
  dateTimeFraction = 37520,
  colorSpace = 40961,
  pixelXDimension = 40962,
  pixelYDimension = 40963,
  gainControl = 41991,

  // These lead to directories of their own.
  exifPointer = 34665,
  gpsPointer = 34853,
  interoperabilityPointer = 40965,
  printImageMatching = 50341,
};
}

/// Values of the tag `colorSpace`.
namespace ExifColorSpace {
enum : std::uint16_t { sRgb = 1, adobeRgb = 2, uncalibrated = 0xFFFF };
}

/// The tag `software` of the program's own files begins so; the version follows.
constexpr std::string_view ownSoftware = "Brightlane ";
/// This stands behind the version where a negative has become a positive.
constexpr std::string_view ofNegative = " (Obverta)";

/// Numbers of the values in the program's own maker note.
namespace MakerNoteId {
enum : std::uint16_t {
  gamma = 0xC001,
  makerId = 0xC002,
  areaHeight = 0xC003,
  areaWidth = 0xC004,
  rawOutput = 0xC005,
  flag = 0xC007,
  scanResolution = 0xC008,
  modelNumber = 0xC009,
  orientation = 0xC00A,
  areaLeft = 0xC00B,
  areaTop = 0xC00C,
  bedWidth = 0xC00D,
  bedHeight = 0xC00E,
};
}
