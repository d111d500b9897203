#pragma once

#include <string>
#include <vector>

#include "settings/frames/frame_defaults.h"
#include "settings/picture_facts.h"

/// How a source gets from one of its resolutions to the wanted one; percent.
struct ScaleLimits {
  int lowest = 1, highest = 200;
  int step = 0;         ///< below 1: any scale
  bool isExact = true;  ///< the size follows the frame's own resolution and scale, whatever the limits
};

/// Widths along the edges that belong to no frame; inches.
struct FixedMargins {
  double left = 0, right = 0, top = 0, bottom = 0;
};

/// A way in which a scanner removes dust by itself.
struct ScannerDustMode {
  int id = 0;  ///< as `FrameSettings::defectRemovalMode` holds it
  std::string name;
};

/// What a scanner lets the user switch in the main window.
struct ScannerControls {
  enum class Focus {
    none,
    automatic,
    atPoint,
    manualSetting,
    manualControl
  };  ///< each includes those before

  bool calibration = false, lampBrightness = false, grainReduction = false, sixColors = false;
  bool stripOffset = false, sourceOption = false, filmFormat = false;
  bool exposuresUntested = false;  ///< the user is told so
  Focus focus = Focus::none;
  std::vector<ScannerDustMode> filmDustModes, printDustModes;

  // On the palette.
  bool batchFrames = false, feeder = false, namesFramesAfterPictures = false;
  std::vector<std::string> optionNames, filmFormats;
};

/// Which of the options a source offers.
struct ScannerOptions {
  int largestPreviewFactor = 8;
  bool whiteFilter = true, automaticWithFeeder = true;

  bool framesWithFeeder = false, largestFeederFrame = false, oneFocusInBatch = false;
  bool fastPrescan = false, fastScan = false, superFine = false, fastBus = false;
  bool prescanWithoutFocus = false, detectsOrientation = false, switchesLampOff = false;
  std::vector<std::string> halftones;
  std::vector<int> apertures;

  // With `ScannerControls::lampBrightness`.
  bool mainLamp = false;
  int dimmestLamp = 0, brightestLamp = 0;
  std::array<std::int16_t, 4> usualLamps{};  ///< all, red, green, blue
};

/// What the source of a picture can do. A picture file leaves all that only a scanner offers switched off.
struct DeviceDescription {
  double width = 0, height = 0;  ///< of the area that frames lie in; inches
  int pictureResolution = 72;
  std::vector<int> resolutions{72};  ///< to choose from, rising; never empty
  ScaleLimits scale;
  bool isGrey = false;
  bool isHighBit = false;  ///< more than 8 bits for each sample
  bool hasInfrared = false;
  int autoSharpenSteps = 3;  ///< offered above and below the normal automatic sharpening

  // Of scanners.
  bool takesPrints = true, takesFilm = false;
  int optionCount = 0;  ///< film holders and adapters, see `ScanMode::option`
  FixedMargins margins;
  ScannerControls controls;
  ScannerOptions options;
  bool shortShoulder = false;      ///< see `ToneConditions`
  bool correctsNegatives = false;  ///< the fixed selective correction acts on negatives
  /// Passes for each `FrameSettings::multiSamplingLevel` from 1 on.
  std::vector<int> multiSamplingPasses;
  int exposures = 0;  ///< 2 or 4 for a frame with `multiExposure`; 0 when there is no such thing
  bool samplesOnlyWithExposures = false;
};

DeviceDescription describeDevice(const PictureFacts& picture);

/// The resolutions that are offered for a picture: doubling from 50, its own, and on to five times that.
std::vector<int> resolutionSteps(int xResolution, int yResolution);

/// They surround the first frame of an upright picture.
FrameSurroundings frameSurroundingsOf(const DeviceDescription& device);
