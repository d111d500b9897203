#include "imagefiles/ui/output_path.h"

#include <algorithm>

#include "imagefiles/output/output_settings.h"
#include "imagefiles/output/save_rules.h"
#include "imagefiles/ui/output_settings_dialog.h"
#include "imagefiles/ui/save_dialog.h"
#include "imagefiles/ui/type_options.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/record_text.h"
#include "platform/string_table.h"

namespace {

std::string startFolder(const TaggedRecordFile& store) {
  for (const std::string& folder :
       {splitPath(loadOutputPath(store).value_or("")).folder, getSpecialFolder()}) {
    if (isDirectory(folder)) return folder;
  }
  return getDesktopFolder();
}

std::string defaultOutputName(const OutputPathRequest& request) {
  if (request.preferences.SaveFile_Batch) return readBatchBaseName(request.store);
  const std::string name = request.frames.empty() ? std::string() : fileNameOfFrame(request.frames.front());
  return name.empty() ? stringText(Text::untitledPrefix) + std::to_string(request.untitledCount) : name;
}

SaveChoice firstChoice(const OutputPathRequest& request) {
  const std::vector types = request.onlyType
                                ? std::vector{*request.onlyType}
                                : allowedSaveTypes(request.frames, request.preferences, request.isOutputRgb);
  const auto last = std::ranges::find(types, lastSaveType(request.preferences));
  return {.types = types,
          .type = last == types.end() ? types.front() : *last,
          .folder = startFolder(request.store),
          .name = defaultOutputName(request),
          .naming = namingSettings(request.preferences)};
}

bool storeChoice(const SaveChoice& choice, const OutputPathRequest& request) {
  TaggedRecordFile::Changes changes(request.store);
  if (request.preferences.SaveFile_Batch && !writeBatchBaseName(request.store, choice.name)) return false;
  return saveOutputPath(request.store, choice.path()) && changes.save();
}

void nameCurrentFrame(const std::string& name, const OutputPathRequest& request) {
  if (!request.frames.empty() && request.frames.front().hasName) {
    textToField(name, request.frames.front().name);
  } else {
    ++request.untitledCount;
  }
}

}  // namespace

bool getBatchOutputPath(QWidget* owner, const OutputPathRequest& request) {
  const bool isBatch = request.preferences.SaveFile_Batch;
  SaveChoice choice = firstChoice(request);
  if (!(isBatch ? runOutputSettingsDialog : runSaveWithAlbumDialog)(owner, choice, request.store))
    return false;
  if (!storeChoice(choice, request)) {
    showNotStoredAlert(owner);
    return false;
  }
  request.preferences.SaveFile_FileFormat = std::int32_t(choice.type);
  setNamingSettings(request.preferences, choice.naming);
  if (!isBatch) nameCurrentFrame(choice.name, request);
  return true;
}
