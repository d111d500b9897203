#include "captions/ui/iptc_parameters.h"

#include <array>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/record_text.h"
#include "platform/text.h"
#include "settings/stores/record_store.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"

namespace {

constexpr RecordType iptcParametersType = "IPTC";
constexpr std::int32_t lastParameterFileId = 2, parametersId = 128;
using ParameterPath = std::array<char, 256>;

FileChoice parameterFileChoice(const TaggedRecordFile& appStore) {
  ParameterPath last{};
  appStore.readRecord(iptcParametersType, lastParameterFileId, last);
  const std::string folder = splitPath(textFromField(last)).folder;
  return {.title = stringText(Text::chooseIptcFile),
          .filters = {{stringText(Text::iptcFiles), "*.ipt"}},
          .folder = isDirectory(folder) ? folder : getIptcFolder()};
}

void rememberParameterFile(TaggedRecordFile& appStore, const std::string& path) {
  if (ParameterPath field{}; wholeTextToField(path, field))
    appStore.writeRecord(iptcParametersType, lastParameterFileId, field, "");
}

/// The store is made elsewhere, so that an old file is replaced by a whole one, and no lock stays beside it.
bool writeParameterFile(const std::string& path, const CblIptcBlock& block) {
  const TemporaryFile folder("iptc");
  const std::string made = joinPath(folder.path(), "parameters");
  TaggedRecordFile file;
  return createFolderTree(folder.path()) && file.open(made) == StoreStatus::open &&
         file.writeRecord(iptcParametersType, parametersId, block.serialise(), "") && file.close() &&
         copyFileWithProgress(made, path);
}

}  // namespace

void saveIptcParameters(QWidget* owner, const CblIptcBlock& block, TaggedRecordFile& appStore) {
  FileChoice choice = parameterFileChoice(appStore);
  choice.name = stringText(Text::iptcFileName);
  const auto path = showSaveFileDialog(owner, choice);
  if (!path) return;
  if (writeParameterFile(*path, block)) return rememberParameterFile(appStore, *path);
  showError("„" + textFromBytes(getFileNamePart(*path)) + "“ konnte nicht geschrieben werden.", owner);
}

std::optional<CblIptcBlock> loadIptcParameters(QWidget* owner, TaggedRecordFile& appStore) {
  FileChoice choice = parameterFileChoice(appStore);
  choice.filters.push_back({"Alle Dateien", "*"});
  const auto path = showOpenFileDialog(owner, choice);
  if (!path) return {};
  rememberParameterFile(appStore, *path);
  TaggedRecordFile file;
  file.openForReading(*path);
  if (const auto data = file.readRecord(iptcParametersType, parametersId); data && !data->empty())
    return CblIptcBlock(*data);
  showError("„" + textFromBytes(getFileNamePart(*path)) + "“ enthält keine IPTC-Parameter.", owner);
  return {};
}
