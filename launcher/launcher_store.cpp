/*
 * Keeps the launcher's preferences, dialog positions and module paths as typed records in one
 * file. The constructor loads preferences and positions into members, which go back together in
 * `savePrefsAndPositions`; the paths go through the file's records at each call.
 */
#include "launcher/launcher_store.h"

#include <algorithm>
#include <vector>

#include "platform/record_text.h"

namespace {

constexpr RecordType prefs("Pref"), positionTable("DPOS"), moduleFolderPath("PlFo"), lastModulePath("PlNa");

std::string readPath(const TaggedRecordFile& file, RecordType type) {
  // The first id of the type counts, whatever it is; without a record the path is empty.
  const std::vector<std::int32_t> ids = file.recordIds(type);
  const auto record = ids.empty() ? std::nullopt : file.readRecord(type, ids[0]);
  if (!record) return {};
  return textFromField({reinterpret_cast<const char*>(record->data()), record->size()});
}

/// The record has its usual size unless the path needs more.
void writePath(TaggedRecordFile& file, RecordType type, std::int32_t id, const std::string& path,
               const char* name) {
  // A path of 300 bytes gets a field of 301.
  std::vector<char> field(std::max<std::size_t>(256, path.size() + 1));
  textToField(path, field);
  file.writeRecord(type, id, std::as_bytes(std::span(field)), name);
}

}  // namespace

LauncherStore::LauncherStore(const std::string& path) {
  // A file that can't be opened for writing may still supply the stored values.
  if (file_.open(path) != StoreStatus::open) file_.openForReading(path);
  // These are defaults, for the read below to replace.
  positions.fill({10, 10});
  positions[0] = {300, 200};
  file_.readRecord(positionTable, 16000, positions);
  // The mark is set after the read, which fills the whole of `prefs_`.
  if (file_.readRecord(prefs, 128, prefs_)) prefs_.wasStored = 1;
}

void LauncherStore::savePrefsAndPositions() {
  TaggedRecordFile::Changes changes(file_);
  file_.writeRecord(prefs, 128, prefs_, "Prefs");
  file_.writeRecord(positionTable, 16000, positions, "Dialog Positions");
  // Without a store that can be written, there is nobody to tell.
  (void)changes.save();
}

std::string LauncherStore::moduleFolder() const {
  return readPath(file_, moduleFolderPath);
}

void LauncherStore::setModuleFolder(const std::string& folder) {
  // `readPath` takes the first id it finds, so no other record of this type may stay beside 1000.
  file_.deleteRecordsInIdRange(moduleFolderPath);
  writePath(file_, moduleFolderPath, 1000, folder, "PluginFolder");
}

std::string LauncherStore::lastModule() const {
  return readPath(file_, lastModulePath);
}

void LauncherStore::setLastModule(const std::string& path) {
  writePath(file_, lastModulePath, 128, path, "PluginName");
}

void LauncherStore::forgetModules() {
  file_.deleteRecord(lastModulePath, 128);
  file_.deleteRecord(moduleFolderPath, 1000);
}
