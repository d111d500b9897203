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
#include "pipeline/run_settings.h"
#include "pipeline/source/source_image.h"
#include "retouch/clone/clone_record.h"
#include "settings/frame_settings.h"

class CblFilmProfileSet;

/// What a frame and the settings name and the stores hold, read once.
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
  RunSettings settings;
  WorkingSpace workingSpace;
  /// A small picture for the screen may be read from a smaller rendition of the file.
  bool isForScreen = false;
  /// The result has the colours of the working space, which is what windows show.
  bool keepsWorkingSpace = false;
};

inline double activeGammaOf(const RunOrder& order) {
  return activeGammaOf(order.image, order.settings.gammas);
}
inline double sourceGammaOf(const RunOrder& order) {
  return sourceGammaOf(order.image, order.settings.gammas);
}

/// `deviceStore` is that of the picture. What it doesn't hold yet comes from the application's.
FrameRecords readFrameRecords(const FrameSettings& frame, const TaggedRecordFile& appStore,
                              const TaggedRecordFile& deviceStore, CblFilmProfileSet& films,
                              const ColorSettings& colors, const ScanMode& mode);
