#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <string_view>

#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"
#include "settings/stores/store_files.h"

/// The frames of the current picture. The first one is the current frame, which the dialogs edit; a frame
/// keeps its address while others come and go.
using FrameList = std::list<FrameSettings>;

/// The stored frames of a list have the ids from here on.
constexpr std::int32_t firstFrameId = 16000;

/// Every mode has a frame list of its own in the store of the source, and frame sets in the application
/// store.
RecordType frameListRecordType(const ScanMode& mode);
RecordType frameSetRecordType(const ScanMode& mode);

/// What frames must agree with.
struct FrameRules {
  double imageWidth = 0, imageHeight = 0;  ///< inches
  int imageResolution = 0;
  bool sourceOffersInfrared = false, imageHasInfrared = false;
  bool offersMultiSampling = false, offersMultiExposure = false;
  bool reducesRawNoise = false;
  bool convertsNegatives = false;
  bool allowsRawOutput = false;
  std::string filmMaker{};  ///< code of the current film profile
  /// It tells whether there is the film profile that the frame names.
  std::function<bool(const FrameSettings& frame)> filmProfileExists{};
  /// Gives a frame that keeps the picture's pixel count its scale.
  std::function<void(FrameSettings& frame)> clampFrameScale{};
};

/// Where the list begins when there is no stored frame.
struct FirstFrame {
  std::function<FrameSettings()> settings = [] { return FrameSettings(); };
  std::string pictureName{};
  std::function<void(FrameSettings& frame)> applyFixedFrameMargins{};
};

/// Replaces the list by the stored frames that can be read, or by one like `first`. It answers false when
/// there were no records; only then does the new frame get the picture's name and the fixed margins.
bool loadFrameList(FrameList& frames, const TaggedRecordFile& deviceStore, const ScanMode& mode,
                   const FrameRules& rules, const FirstFrame& first);
bool saveFrames(const FrameList& frames, TaggedRecordFile& deviceStore, const ScanMode& mode);

void validateFrames(FrameList& frames, const FrameRules& rules);
/// Keeps the rectangle of a frame inside the picture; true when it had to change.
bool clampScanRectToImage(DoubleRect& rect, double imageWidth, double imageHeight);

/// Tells whether a frame that stands before `frame` has this name.
bool isNameUsedBeforeFrame(const FrameList& frames, const FrameSettings& frame, std::string_view name);
/// Takes a name from all frames but the first that has it.
void clearDuplicateFrameNames(FrameList& frames);
/// Does nothing when the frame isn't in the list.
void makeFrameCurrent(FrameList& frames, const FrameSettings& frame);
