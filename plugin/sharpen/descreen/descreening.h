#pragma once

#include "imaging/row_source.h"
#include "platform/progress.h"
#include "settings/device_description.h"
#include "settings/frame_settings.h"

/// The screen of most magazines, in lines per inch: what is assumed when none is found.
inline constexpr int usualScreenFrequency = 133;

/// Tells whether the frame's screen is taken out of the whole picture. Otherwise a frame in one of the two
/// manual modes is descreened while it is read: see `DescreenReader`.
bool descreensWholePicture(const FrameSettings& frame);

/// What descreening does to a picture; a copy, so that a run keeps its settings.
struct DescreenSettings {
  int resolution = 600;           ///< that the picture is read at
  double outputResolution = 600;  ///< pixels that the frame delivers of an inch of the picture
  bool detects = false;
  double linesPerInch = usualScreenFrequency;  ///< unless it `detects`
  int filterSize = 17;
  bool isIntensive = false;
  bool keepsEdges = false, keepsText = false;
  float sensitivity = 50, adaptation = 50;

  DescreenSettings() = default;
  DescreenSettings(const FrameSettings& frame, const DeviceDescription& device);
};

/// Takes the screen out of grey or coloured rows at `settings.resolution`; their size stays. All of them are
/// read within this call.
Rows descreenPicture(Rows rows, const DescreenSettings& settings, const std::string& scratchFolder,
                     Progress& progress);
