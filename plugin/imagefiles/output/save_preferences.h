#pragma once

#include <algorithm>

#include "imagefiles/output/output_names.h"
#include "settings/preferences.h"

// What the preferences keep about saving to files.

inline EblSaveType lastSaveType(const PreferencesRecord& preferences) {
  return saveTypeOfNumber(preferences.SaveFile_FileFormat);
}

inline NamingSettings namingSettings(const PreferencesRecord& preferences) {
  return {.resetBeforeBatch = preferences.SaveFile_Reset_FileExt_ID,
          // A series that has outgrown its field begins anew.
          .startIndex = std::max<int>(preferences.SaveFile_Save_FileExt_ID, 0),
          .zeroPadding = preferences.SaveFile_Do_Padding,
          .ignoreFrameNames = preferences.SaveFile_Ignore_Frame_Names};
}

inline void setNamingSettings(PreferencesRecord& preferences, const NamingSettings& naming) {
  preferences.SaveFile_Reset_FileExt_ID = naming.resetBeforeBatch;
  preferences.SaveFile_Save_FileExt_ID = std::int16_t(naming.startIndex);
  preferences.SaveFile_Do_Padding = naming.zeroPadding;
  preferences.SaveFile_Ignore_Frame_Names = naming.ignoreFrameNames;
}
