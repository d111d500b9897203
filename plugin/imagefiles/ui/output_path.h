#pragma once

#include <optional>

#include "imagefiles/output/save_type.h"
#include "settings/frames/frame_list.h"
#include "settings/preferences.h"
#include "settings/stores/record_store.h"

class QWidget;

/// What the choice of an output path looks at and changes.
struct OutputPathRequest {
  TaggedRecordFile& store;         ///< of the application: gets the path and the options of the types
  PreferencesRecord& preferences;  ///< says whether it is a batch; gets the type and the numbering
  FrameList& frames;               ///< outside a batch a current frame that has a name gets the chosen one
  int& untitledCount;              ///< the number in the next name for a frame without one; begins at 1
  bool isOutputRgb = true;
  std::optional<EblSaveType> onlyType = std::nullopt;
};

/// Asks for folder, name and type of the files that the current frame, or in a batch all frames, will be
/// saved as. After true `loadOutputNames`, `lastSaveType` and `loadWriterOptions` tell what was chosen.
bool getBatchOutputPath(QWidget* owner, const OutputPathRequest& request);
