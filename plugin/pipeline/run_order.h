#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/stored_mask.h"
#include "colormanagement/calibration.h"
#include "colormanagement/working_space.h"
#include "film/film_curves.h"
#include "pipeline/source/source_image.h"
#include "retouch/clone/clone_record.h"
#include "settings/frame_settings.h"
#include "settings/preferences.h"

class CblFilmProfileSet;

/// What a frame and the preferences name and the stores hold, read once.
struct FrameRecords {
  std::map<std::string, StoredMask> masks;  ///< by name; a missing one has no entry
  std::map<std::string, StoredMask> redEyeMasks;
  std::map<std::int32_t, CloneRecord> cloneStrokes;  ///< by id
  GreyConversionSettings greyConversion;
  std::shared_ptr<const It8Calibration> calibration;
  FilmProfiles films;  ///< only for negatives

  bool operator==(const FrameRecords&) const = default;
};

/// All that a run needs. Nothing in it changes while the run lasts; for other settings, make another order.
struct RunOrder {
  SourceImage image;
  FrameSettings frame;
  FrameRecords records;
  PreferencesRecord preferences;
  WorkingSpace workingSpace;
  /// A small picture for the screen may be read from a smaller rendition of the file.
  bool isForScreen = false;
};

/// `deviceStore` is that of the picture.
FrameRecords readFrameRecords(const FrameSettings& frame, const TaggedRecordFile& appStore,
                              const TaggedRecordFile& deviceStore, CblFilmProfileSet& films,
                              const PreferencesRecord& preferences, const ScanMode& mode);
