#include "document/iptc_store.h"

#include <sys/stat.h>

#include <algorithm>
#include <ctime>
#include <iterator>

#include "platform/byte_reader.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

constexpr RecordType iptcEntryType = "IPTF";
constexpr std::size_t iptcPathField = 256, iptcEntryHead = 284;

/// The store counts tenths of microseconds since 1601.
std::uint64_t iptcStoreTime(const timespec& time) {
  constexpr std::int64_t secondsBefore1970 = 11'644'473'600;
  return std::uint64_t(time.tv_sec + secondsBefore1970) * 10'000'000 + std::uint64_t(time.tv_nsec / 100);
}

std::uint64_t iptcStoreTimeNow() {
  timespec now{};
  std::timespec_get(&now, TIME_UTC);
  std::tm local{};
  if (localtime_r(&now.tv_sec, &local)) now.tv_sec += local.tm_gmtoff;
  return iptcStoreTime(now);
}

}  // namespace

IptcStore::IptcStore(Access access) : access_(access) {
  static std::mutex changing;
  if (access == Access::change) turn_ = std::unique_lock(changing);
  while (files_.empty() || fileExists(pathOfNextFile())) {
    if (!openNextFile()) break;
  }
}

std::string IptcStore::pathOfNextFile() const {
  const std::string number = files_.empty() ? "" : "-" + std::to_string(files_.size() + 1);
  return joinPath(getPrefsFolder(), "BL_IPTC" + number + ".prf");
}

bool IptcStore::openNextFile() {
  const std::string path = pathOfNextFile();
  StoreFile& file = files_.emplace_back();
  const StoreStatus status =
      access_ == Access::change ? file.records.open(path) : file.records.openForReading(path);
  if (status != StoreStatus::open) return false;
  if (access_ == Access::change) file.changes.emplace(file.records);
  for (const std::int32_t id : file.records.recordIds(iptcEntryType)) {
    const auto record = file.records.readRecord(iptcEntryType, id);
    if (!record || record->size() < iptcEntryHead) continue;
    ByteReader in(*record);
    Entry& entry = entries_.emplace_back(Entry{&file, id, file.records.getRecordName(iptcEntryType, id), {}});
    in.skip(sizeof(std::int32_t) + sizeof(std::uint64_t));
    const std::string_view field = in.characters(iptcPathField);
    entry.path = field.substr(0, field.find('\0'));
    entry.changedAt = in.u64();
    entry.size = std::uint64_t(in.u32()) << 32;
    entry.size |= in.u32();
  }
  return true;
}

/// Name and path are cut as the store has them. They only tell entries apart, and never lead to a file.
std::optional<IptcStore::Entry> IptcStore::describe(const std::string& namePath,
                                                    const std::string& filePath) {
  constexpr std::size_t longestName = 63;
  struct stat file {};
  if (stat(filePath.c_str(), &file) != 0) return {};
  return Entry{.name = std::string(fittingText(textFromBytes(getFileNamePart(namePath)), longestName)),
               .path = namePath.substr(0, iptcPathField - 1),
               .changedAt = iptcStoreTime(file.st_mtim),
               .size = std::uint64_t(file.st_size)};
}

/// The entry of this very path counts before that of a copy elsewhere.
const IptcStore::Entry* IptcStore::findEntry(const std::string& namePath, const std::string& filePath) const {
  const auto wanted = isEmpty() ? std::nullopt : describe(namePath, filePath);
  if (!wanted) return nullptr;
  const Entry* found = nullptr;
  for (int best = 0; const Entry& entry : entries_) {
    if (entry.size != wanted->size || entry.name != wanted->name) continue;
    const bool isOwn = entry.path == wanted->path, isAsOld = entry.changedAt == wanted->changedAt;
    // Another disk may round the time of a file that comes to it.
    const int fit = isOwn && isAsOld ? 3 : isOwn && namePath != filePath ? 2 : isAsOld ? 1 : 0;
    if (fit > best) found = &entry;
    best = std::max(best, fit);
  }
  return found;
}

std::optional<std::vector<std::byte>> IptcStore::dataOf(const Entry* entry) const try {
  const auto record = entry ? entry->file->records.readRecord(iptcEntryType, entry->id) : std::nullopt;
  if (!record) return {};
  ByteReader in(*record);
  in.skip(iptcEntryHead);
  const auto data = in.bytes(in.u32());
  return std::vector(data.begin(), data.end());
} catch (const DataError&) {
  return {};
}

std::optional<std::vector<std::byte>> IptcStore::find(const std::string& imagePath) const {
  return dataOf(findEntry(imagePath, imagePath));
}

std::optional<std::vector<std::byte>> IptcStore::findMoved(const std::string& oldPath,
                                                           const std::string& newPath) const {
  return dataOf(findEntry(oldPath, newPath));
}

/// A path that was cut says too little, so there the file must be as it was.
bool IptcStore::isOf(const Entry& entry, const std::string& imagePath) const {
  return entry.path == imagePath ||
         (entry.path == imagePath.substr(0, iptcPathField - 1) && &entry == findEntry(imagePath, imagePath));
}

void IptcStore::erase(const Entry& entry) {
  entry.file->records.deleteRecord(iptcEntryType, entry.id);
  std::erase_if(entries_, [file = entry.file, id = entry.id](const Entry& other) {
    return other.file == file && other.id == id;
  });
}

IptcStore::StoreFile* IptcStore::fileWithRoom() {
  const auto hasRoom = [](const StoreFile& file) {
    return file.records.countRecords(iptcEntryType) < entriesPerFile;
  };
  const auto found = std::ranges::find_if(files_, hasRoom);
  if (found != files_.end()) return &*found;
  return openNextFile() ? &files_.back() : nullptr;
}

bool IptcStore::write(StoreFile& file, const std::string& imagePath, std::span<const std::byte> data) {
  constexpr std::int32_t version = 1, highestId = 65535;
  auto entry = describe(imagePath, imagePath);
  const auto id = file.records.findFreeRecordId(iptcEntryType, 1, highestId);
  if (!entry || !id) return false;
  ByteWriter out;
  out.i32(version);
  out.u64(iptcStoreTimeNow());
  out.characters(entry->path);
  out.zeros(iptcPathField - entry->path.size());
  out.u64(entry->changedAt);
  out.u32(std::uint32_t(entry->size >> 32));
  out.u32(std::uint32_t(entry->size));
  out.u32(std::uint32_t(data.size()));
  out.bytes(data);
  if (!file.records.writeRecord(iptcEntryType, *id, out.written(), entry->name)) return false;
  entry->file = &file;
  entry->id = *id;
  entries_.push_back(std::move(*entry));
  return true;
}

/// A new entry stands in the file of the one that it replaces, so that both changes reach the disk together.
bool IptcStore::replace(const std::vector<Entry>& old, const std::string& imagePath,
                        std::span<const std::byte> data) {
  StoreFile* file = old.empty() ? fileWithRoom() : old.front().file;
  if (!file || !write(*file, imagePath, data)) return false;
  for (const Entry& entry : old) erase(entry);
  return true;
}

std::vector<IptcStore::Entry> IptcStore::entriesOf(const std::string& imagePath) const {
  std::vector<Entry> found;
  std::ranges::copy_if(entries_, std::back_inserter(found),
                       [&](const Entry& entry) { return isOf(entry, imagePath); });
  return found;
}

bool IptcStore::put(const std::string& imagePath, std::span<const std::byte> data) {
  return replace(entriesOf(imagePath), imagePath, data);
}

void IptcStore::remove(const std::string& imagePath) {
  for (const Entry& entry : entriesOf(imagePath)) erase(entry);
}

void IptcStore::follow(const std::string& oldPath, const std::string& newPath, bool isCopy) {
  const Entry* old = findEntry(oldPath, newPath);
  const auto data = dataOf(old);
  if (!data) return;
  const bool isMoved = !isCopy && old->path == oldPath.substr(0, iptcPathField - 1);
  const std::vector<Entry> replaced(isMoved ? 1 : 0, *old);
  const Entry* newer = findEntry(newPath, newPath);
  if (newer && newer->path == newPath.substr(0, iptcPathField - 1)) {
    for (const Entry& entry : replaced) erase(entry);
  } else {
    replace(replaced, newPath, *data);
  }
}

bool IptcStore::save() {
  bool isSaved = true;
  for (StoreFile& file : files_) {
    isSaved &= file.records.isOpen() && file.changes && file.changes->save();
    file.changes.reset();
    isSaved &= file.records.close();
  }
  return isSaved;
}
