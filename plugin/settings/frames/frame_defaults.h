#pragma once

#include <functional>
#include <optional>
#include <string>

#include "settings/frame_settings.h"

struct PreferencesRecord;

/// What the defaults of a frame take from the picture, its source and the preview.
struct FrameSurroundings {
  double imageWidth = 0, imageHeight = 0;         ///< inches
  std::optional<std::int32_t> imageResolution{};  ///< when the picture brings one along
  std::string filmMaker{};                        ///< code of the current film profile

  // Of the source.
  bool sharpensItself = false;
  bool focuses = false;
  bool useCalibration = false;
  bool infrared = false;
  std::uint8_t toolButtonState = 0;

  // Of the preview.
  std::uint8_t flipX = 0, flipY = 0;
  std::int16_t quarterTurns = 0;
  DoubleRect focusPoint{0, 0, 1, 1};
};

/// Sets a frame that covers the whole picture to the user's defaults. With `fixed`, the user's preferences
/// don't count, and the settings that depend on the source stay as they are.
void setDefaultFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences,
                             const FrameSurroundings& surroundings, bool fixed);
/// The same when nobody has changed a preference.
void setDefaultFrameSettings(FrameSettings& frame, const FrameSurroundings& surroundings, bool fixed);

/// Applies the settings set with this id; false when there is none.
using ApplySettingsSet = std::function<bool(std::int32_t id, FrameSettings& frame)>;

/// Sets a new frame to the settings set that the user chose for it, or to the defaults. With `fullSize` it
/// covers the whole picture in any case.
void initFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences,
                       const FrameSurroundings& surroundings, const ApplySettingsSet& applySettingsSet,
                       bool fullSize);

/// One layer of dust and scratch removal with its defaults, working on the infrared channel or on the
/// picture.
DefectRemovalSettings defaultDefectLayer(bool infrared);
DefectLayerBlock defaultDefectLayers(bool infrared);
ColorLayerSet defaultColorLayers();

/// The first four characters of a film maker's code as frames hold them.
std::array<char, 4> storedFilmMaker(std::string_view code);
