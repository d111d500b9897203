#include "document/iptc_store.h"

#include <sys/stat.h>

#include <algorithm>
#include <ctime>

#include "platform/byte_reader.h"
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

IptcStore::IptcStore(Access access) {
  static std::mutex changing;
  const std::string path = joinPath(getPrefsFolder(), "BL_IPTC.prf");
  if (access == Access::change) {
    turn_ = std::unique_lock(changing);
    file_.open(path);
    changes_.emplace(file_);
  } else {
    file_.openForReading(path);
  }
  for (const std::int32_t id : file_.recordIds(iptcEntryType)) {
    const auto record = file_.readRecord(iptcEntryType, id);
    if (!record || record->size() < iptcEntryHead) continue;
    ByteReader in(*record);
    Entry& entry = entries_.emplace_back(Entry{id, file_.getRecordName(iptcEntryType, id), {}});
    in.skip(sizeof(std::int32_t));
    entry.storedAt = in.u64();
    const std::string_view field = in.characters(iptcPathField);
    entry.path = field.substr(0, field.find('\0'));
    entry.changedAt = in.u64();
    entry.size = std::uint64_t(in.u32()) << 32;
    entry.size |= in.u32();
  }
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
  for (const Entry& entry : entries_) {
    if (entry.size != wanted->size || entry.name != wanted->name) continue;
    const bool isOwn = entry.path == wanted->path, isAsOld = entry.changedAt == wanted->changedAt;
    // Another disk may round the time of a file that comes to it.
    if (isOwn && (isAsOld || namePath != filePath)) return &entry;
    if (isAsOld && !found) found = &entry;
  }
  return found;
}

std::optional<std::vector<std::byte>> IptcStore::dataOf(const Entry* entry) const try {
  const auto record = entry ? file_.readRecord(iptcEntryType, entry->id) : std::nullopt;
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

void IptcStore::erase(std::int32_t id) {
  file_.deleteRecord(iptcEntryType, id);
  std::erase_if(entries_, [id](const Entry& entry) { return entry.id == id; });
}

bool IptcStore::put(const std::string& imagePath, std::span<const std::byte> data) {
  constexpr std::int32_t version = 1;
  auto entry = describe(imagePath, imagePath);
  if (!entry) return false;
  if (const Entry* old = findEntry(imagePath, imagePath); old && old->path == entry->path) erase(old->id);
  if (entries_.size() >= mostEntries) erase(std::ranges::min(entries_, {}, &Entry::storedAt).id);
  const auto id = file_.findFreeRecordId(iptcEntryType, 1, 2 * mostEntries);
  entry->storedAt = iptcStoreTimeNow();
  ByteWriter out;
  out.i32(version);
  out.u64(entry->storedAt);
  out.characters(entry->path);
  out.zeros(iptcPathField - entry->path.size());
  out.u64(entry->changedAt);
  out.u32(std::uint32_t(entry->size >> 32));
  out.u32(std::uint32_t(entry->size));
  out.u32(std::uint32_t(data.size()));
  out.bytes(data);
  if (!id || !file_.writeRecord(iptcEntryType, *id, out.written(), entry->name)) return false;
  entry->id = *id;
  entries_.push_back(std::move(*entry));
  return true;
}

void IptcStore::remove(const std::string& imagePath) {
  if (const Entry* entry = findEntry(imagePath, imagePath)) erase(entry->id);
}

void IptcStore::follow(const std::string& oldPath, const std::string& newPath, bool isCopy) {
  const auto isOf = [](const Entry* entry, const std::string& path) {
    return entry && entry->path == path.substr(0, iptcPathField - 1);
  };
  const Entry* old = findEntry(oldPath, newPath);
  const auto data = dataOf(old);
  if (!data) return;
  if (!isCopy && isOf(old, oldPath)) erase(old->id);
  if (!isOf(findEntry(newPath, newPath), newPath)) put(newPath, *data);
}

bool IptcStore::save() {
  const bool isSaved = file_.isOpen() && changes_ && changes_->save();
  changes_.reset();
  return file_.close() && isSaved;
}
