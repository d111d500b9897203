#include "batch/hotfolder/hot_folder_list.h"

#include "document/new_frames.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "settings/documents/hot_folder_document.h"
#include "sharpen/filter_settings.h"

namespace {

std::string hotFolderListPath() {
  return joinPath(getPrefsFolder(), "PallantorPrefs.xml");
}

std::string describeFilter(EblFilterMode mode) {
  if (isManualDescreening(mode) || isAutoDescreening(mode)) return "Descreen";
  if (mode == EblFilterMode::tolx || mode == EblFilterMode::tolxAndUnsharpMask) return "TOLX";
  return mode == EblFilterMode::none ? "" : "USM";
}

}  // namespace

std::vector<HotFolderRecord> loadHotFolderJobs() {
  XmlDocument document;
  const bool isDamaged = document.loadFile(hotFolderListPath()) == XmlResult::damaged;
  std::vector<HotFolderRecord> entries = getHotFolders(document);
  // An entry that is cut off may have lost its archive, and its originals would go to the trash unasked. So
  // it watches nothing until the user has chosen its folder again.
  if (isDamaged && !entries.empty()) entries.back().inputFolder.clear();
  return entries;
}

Outcome saveHotFolderJobs(const std::vector<HotFolderRecord>& entries) {
  const std::string path = hotFolderListPath();
  if (keepDamagedDocument(path) && putHotFolders(entries).saveAsXml(path) == XmlResult::done) return {};
  return Outcome::failed("Die Liste der Ordner konnte nicht in „" + path + "“ gesichert werden.");
}

std::vector<HotFolderChoiceEntry> listSettingsChoices(const TaggedRecordFile& appStore) {
  std::vector<HotFolderChoiceEntry> choices;
  for (const std::int32_t id : appStore.recordIds(settingsSetType)) {
    if (FrameSettings set; applySettingsSetToFrame(appStore, id, set, false))
      choices.push_back({id, appStore.getRecordName(settingsSetType, id), describeFilter(set.filterMode)});
  }
  return choices;
}
