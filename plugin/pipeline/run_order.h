#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/stored_mask.h"
#include "colormanagement/calibration.h"
#include "colormanagement/color_profile.h"
#include "colormanagement/working_space.h"
#include "imagefiles/image_reader.h"
#include "settings/frame_settings.h"
#include "settings/preferences.h"
#include "settings/store_files.h"

/// A picture file that could be opened, and what is known of it without reading its pixels.
struct SourceImage {
  std::string path;
  ImageInfoRecord info;
  ScanMode mode;
  /// Describes its samples: the embedded one or the one that the user assigned. Invalid when there is none.
  CblIcmProfile profile;
};

/// What a frame and the preferences name and the stores hold, read once.
struct FrameRecords {
  std::map<std::string, StoredMask> masks;  ///< by name; a missing one has no entry
  std::optional<StoredMask> redEyeMask;
  GreyConversionSettings greyConversion;
  std::shared_ptr<const It8Calibration> calibration;
};

/// All that a run needs. Nothing in it changes while the run lasts; for other settings, make another order.
struct RunOrder {
  SourceImage image;
  FrameSettings frame;
  FrameRecords records;
  PreferencesRecord preferences;
  WorkingSpace workingSpace;
};
