#pragma once

#include <cstdint>
#include <string>

#include "interfaces/save_options.h"

/// A watched folder and what happens to the pictures that arrive in it.
struct HotFolderRecord {
  std::string name;
  bool isActive = true;
  std::string inputFolder, outputFolder;
  std::string archiveFolder;    ///< for pictures that are done
  std::string errorFolder;      ///< for pictures that failed
  std::int32_t settingsId = 0;  ///< settings set; 0 = the current settings
  std::int32_t optionsId = 0;   ///< option set; 0 = the current options
  bool applyImageAutomatic = false;
  bool cropToFrame = false;
  std::int32_t sizeMode = 0;    ///< 0 size unchanged, 1 by resolution, 2 by scale
  std::int32_t fileFormat = 1;  ///< 0 TIFF, 1 JPEG, 2 JPEG 2000
  bool preferOriginal = true;   ///< keep the format of the picture
  JPEGOptions jpegOptions;
  JPEG2000Options jpeg2000Options;

  bool operator==(const HotFolderRecord&) const = default;
};
