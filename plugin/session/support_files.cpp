#include "session/support_files.h"

#include <filesystem>
#include <vector>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "session/old_files.h"
#include "session/picture_stores.h"
#include "session/stored_preferences.h"
#include "settings/documents/xml_document.h"

namespace {

/// Those that are there; what the user has comes after what an earlier version left under the same name.
std::vector<std::string> preferenceFiles(std::string_view sourceName) {
  std::vector<std::string> stores{appStorePath()}, files;
  if (!sourceName.empty()) stores.push_back(deviceStorePath(sourceName));
  for (const std::string& store : stores) {
    const std::string oldStore = joinPath(getProductProgramFolder(), "Prefs/" + getFileNamePart(store));
    for (const std::string& file : {oldStore, store, buildXmlPrefPath(store, "DFLT")}) {
      if (fileExists(file)) files.push_back(file);
    }
  }
  return files;
}

}  // namespace

bool deletePreferenceFiles(std::string_view sourceName) {
  bool areGone = true;
  for (const std::string& file : preferenceFiles(sourceName)) {
    std::error_code failure;
    areGone &= std::filesystem::remove(file, failure);
  }
  return areGone;
}

bool copyPreferenceFiles(std::string_view sourceName, const std::string& folder) {
  bool areCopied = true;
  for (const std::string& file : preferenceFiles(sourceName)) {
    areCopied &= copyFileWithProgress(file, joinPath(folder, getFileNamePart(file)));
  }
  return areCopied;
}
