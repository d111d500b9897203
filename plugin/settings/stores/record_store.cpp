/*
 * Holds the directory of a record file in memory and rewrites the whole file to save a change.
 * Unchanged records are read from the version that was opened, while new ones keep their bytes in
 * their `Entry`. A change runs inside a `Changes`, which copies the directory before `put` or
 * `deleteIds` edits it; the outermost `save` calls `write`, which hands a complete new file to the
 * background. Without `save` the copied directory comes back. Saving needs the lock taken by
 * `open` or `keepAt`, except in a scratch copy, which stays in memory.
 */
#include "settings/stores/record_store.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <limits>
#include <set>
#include <utility>

#include "platform/files/file_lock.h"
#include "platform/files/files.h"
#include "platform/files/new_file.h"
#include "platform/files/unfinished_files.h"
#include "platform/record_text.h"
#include "platform/text.h"
#include "settings/stores/background_commit.h"

// The file starts with a directory of 1,000 entries of 20 bytes: a byte that is 1 for an entry in use, 3
// bytes without meaning, and the record's type, id, offset in the file and size. Behind it lie the records,
// each a name of 64 bytes and the data.

namespace {

constexpr std::size_t entryCount = 1000;
constexpr std::int64_t directorySize = 20 * entryCount;
constexpr std::size_t nameSize = 64;

// A bound of 0 is no bound: (128, 0) takes 128 and above, (0, 0) takes negative ids too.
bool isInRange(std::int32_t id, std::int32_t lowest, std::int32_t highest) {
  return (lowest == 0 || id >= lowest) && (highest == 0 || id <= highest);
}

}  // namespace

/// The file as it was when it was opened: newer versions take its place but don't change it.
class TaggedRecordFile::OpenFile {
 public:
  explicit OpenFile(const std::string& path) : descriptor_(::open(path.c_str(), O_RDONLY | O_CLOEXEC)) {}
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  ~OpenFile() {
    if (isOpen()) ::close(descriptor_);
  }

  bool isOpen() const { return descriptor_ >= 0; }
  std::int64_t size() const { return lseek(descriptor_, 0, SEEK_END); }

  // `pread` may deliver less than asked, so this goes on until `out` is full; a count of 0 is the
  // end of the file and means failure. As `pread` uses no shared position, scratch copies on other
  // threads can read through the same descriptor.
  bool read(std::int64_t offset, std::span<std::byte> out) const {
    while (!out.empty()) {
      const ssize_t count = pread(descriptor_, out.data(), out.size(), offset);
      if (count <= 0) return false;
      out = out.subspan(static_cast<std::size_t>(count));
      offset += count;
    }
    return true;
  }

 private:
  int descriptor_ = -1;
};

struct TaggedRecordFile::Entry {
  bool used = false;  ///< a free one may still have type and id of a deleted record, see `deleteIds`
  // In a free entry this value means that it remembers no deleted id; `put` takes such entries
  // first.
  RecordType type = "????";
  std::int32_t id = 0;
  std::int64_t offset = 0;  ///< records stand in the order of their offsets
  std::int64_t size = 0;    ///< with the name
  /// Name and data; nothing when they stand in `Store::file`.
  std::shared_ptr<const std::vector<std::byte>> bytes;

  bool is(RecordType otherType, std::int32_t otherId) const {
    return used && type == otherType && id == otherId;
  }
  std::int64_t end() const { return offset + size; }
};

struct TaggedRecordFile::Store {
  using Directory = std::vector<Entry>;

  explicit Store(const std::string& storePath) : path(storePath) {}

  bool load();
  void dropImpossibleRecords();
  bool read(const Entry& entry, std::int64_t start, std::span<std::byte> out) const;
  std::string readName(const Entry& entry) const;
  bool put(RecordType type, std::int32_t id, std::span<const std::byte> data, std::string_view name);

  bool write();
  bool writeRecords(NewFile& newFile);
  bool copyBytes(std::int64_t offset, std::int64_t end, NewFile& newFile);

  static std::vector<Entry*> inFileOrder(Directory& entries);

  std::string path;
  // Not held in a store opened for reading or in a scratch copy; `save` tells by this whether it
  // may write.
  FileLock lock;
  std::shared_ptr<const OpenFile> file;  ///< Scratch copies share it.
  // Keeps its 1,000 entries, used or not, because `write` puts out each one and the first record
  // starts right behind them.
  Directory directory = Directory(entryCount);
  bool isScratch = false;
  bool isDamaged = false;
  bool isChanged = false;       ///< since it was last written
  std::vector<Directory> undo;  ///< the directory at the start of each open `Changes`
  BackgroundCommit commits;
};

// Fails only when the file can't be opened or read. Wrong contents cost the records concerned and
// set `isDamaged`, but the store still opens.
bool TaggedRecordFile::Store::load() {
  file = std::make_shared<OpenFile>(path);
  if (!file->isOpen()) return false;
  // Too short for a directory, so there are no records to take over. An empty file has nothing to
  // lose; another one is marked damaged, and `write` then keeps a copy of it.
  if (file->size() < directorySize) {
    isDamaged = file->size() > 0;
    return true;
  }
  std::vector<std::byte> bytes(directorySize);
  if (!file->read(0, bytes)) return false;
  ByteReader reader(bytes);
  for (Entry& entry : directory) {
    entry.used = reader.u8() != 0;
    reader.skip(3);
    entry.type = RecordType(reader.characters(4));
    entry.id = reader.i32();
    entry.offset = reader.i32();
    entry.size = reader.i32();
  }
  dropImpossibleRecords();
  return true;
}

/// Frees entries that point outside the file or into another record. Of records that overlap, the one that
/// ends first stays, so that a single wrong size doesn't cost all the records behind it.
void TaggedRecordFile::Store::dropImpossibleRecords() {
  const std::int64_t fileSize = file->size();
  std::int64_t end = directorySize;
  for (Entry* record : inFileOrder(directory)) {
    // With one record at 20,008 to 20,076 and another at 20,000 to 20,144, the first ends earlier
    // and sets `end` to 20,076; the second starts before that and is freed.
    if (record->offset >= end && record->size >= std::int64_t(nameSize) && record->end() <= fileSize) {
      end = record->end();
    } else {
      *record = {};
      isDamaged = true;
    }
  }
}

std::vector<TaggedRecordFile::Entry*> TaggedRecordFile::Store::inFileOrder(Directory& entries) {
  std::vector<Entry*> records;
  for (Entry& entry : entries) {
    if (entry.used) records.push_back(&entry);
  }
  // For records that don't overlap this is also the order of their offsets.
  // `dropImpossibleRecords` needs the end as the key, since it runs while they may still overlap.
  std::ranges::stable_sort(records, {}, &Entry::end);
  return records;
}

// `start` counts from the beginning of the entry: 0 is the name, `nameSize` the data. The caller
// has to stay within `entry.size`, because `subspan` doesn't check it.
bool TaggedRecordFile::Store::read(const Entry& entry, std::int64_t start, std::span<std::byte> out) const {
  if (!entry.bytes) return file->read(entry.offset + start, out);
  std::ranges::copy(std::span(*entry.bytes).subspan(static_cast<std::size_t>(start), out.size()),
                    out.begin());
  return true;
}

std::string TaggedRecordFile::Store::readName(const Entry& entry) const {
  std::array<char, nameSize> name{};
  // A used entry has at least 64 bytes, which `load` and `put` see to, so the name can be read
  // whole. If reading fails, the name is empty.
  if (!read(entry, 0, std::as_writable_bytes(std::span(name)))) return {};
  return textFromField(name);
}

bool TaggedRecordFile::Store::put(RecordType type, std::int32_t id, std::span<const std::byte> data,
                                  std::string_view name) {
  std::vector<std::byte> record(nameSize + data.size());
  textToField(name, {reinterpret_cast<char*>(record.data()), nameSize});
  std::ranges::copy(data, record.begin() + nameSize);

  // This also clears a free entry that remembers the same id, so type and id stand in the
  // directory once. Clearing comes before the search for room, which lets a full store still
  // replace a record.
  for (Entry& entry : directory) {
    if (entry.type == type && entry.id == id) entry = {};
  }
  isChanged = true;
  const auto isEmpty = [](const Entry& entry) { return !entry.used && entry.type == Entry().type; };
  auto free = std::ranges::find_if(directory, isEmpty);
  // Entries that remember a deleted id are given up only when no other is free.
  if (free == directory.end()) free = std::ranges::find(directory, false, &Entry::used);
  if (free == directory.end()) return false;
  // This offset only puts the record behind the others in order. Its bytes are in memory, and
  // `write` works out the real place.
  const std::int64_t end = std::ranges::max(directory, {}, &Entry::end).end();
  const auto size = static_cast<std::int64_t>(record.size());
  *free = {true, type, id, end, size, std::make_shared<const std::vector<std::byte>>(std::move(record))};
  return true;
}

/// Writes a new file beside the old one and leaves it to the background to put it in place.
bool TaggedRecordFile::Store::write() {
  // The new offsets go into a copy, because those in `directory` must go on pointing into `file`,
  // the version that was opened and from which later writes copy again.
  Directory newDirectory = directory;
  std::int64_t end = directorySize;
  for (Entry* record : inFileOrder(newDirectory)) {
    record->offset = end;
    end = record->end();
  }
  // Offsets are stored in 32 bits. A larger file is refused before anything is written.
  if (end > std::numeric_limits<std::int32_t>::max()) return false;

  // The copy is made before the damaged file is replaced, and without it nothing is written.
  // Clearing the flag afterwards limits this to one copy for each time the file is opened.
  if (isDamaged && !copyFileWithProgress(path, uniqueFileNameIfExists(path + ".damaged"))) return false;
  isDamaged = false;

  ByteWriter head;
  for (const Entry& entry : newDirectory) {
    // One number covers the byte for use and the 3 bytes without meaning, which `load` reads
    // apart.
    head.u32(entry.used);
    head.characters(entry.type.text());
    head.i32(entry.id);
    head.i32(static_cast<std::int32_t>(entry.offset));
    head.i32(static_cast<std::int32_t>(entry.size));
  }
  auto newFile = std::make_unique<NewFile>(path);
  if (!newFile->write(head.written()) || !writeRecords(*newFile)) return false;
  // The file may not be in place yet when this returns true. If that fails later, `save` sees it
  // in `commits.result()` and writes again.
  commits.start(std::move(newFile));
  isChanged = false;
  return true;
}

/// Copies unchanged neighbours in one go.
bool TaggedRecordFile::Store::writeRecords(NewFile& newFile) {
  // The range of the old file that is still to be copied; it is empty at 0, where no record can
  // begin because the directory lies there.
  std::int64_t start = 0, end = 0;
  // Takes the old offsets, yet in the same order in which `write` gave out the new ones, so each
  // record lands where the new directory says.
  for (const Entry* record : inFileOrder(directory)) {
    if (record->bytes) {
      // The pending range stands before this record and has to go out first.
      if (!copyBytes(start, end, newFile) || !newFile.write(*record->bytes)) return false;
      start = end = 0;
    } else if (record->offset == end) {
      end = record->end();
    } else {
      if (!copyBytes(start, end, newFile)) return false;
      start = record->offset;
      end = record->end();
    }
  }
  return copyBytes(start, end, newFile);
}

// Goes in pieces of at most 262,144 bytes, so a large range needn't fit in memory: 600,000 bytes
// go as twice 262,144 and then 75,712. An empty range writes nothing and succeeds.
bool TaggedRecordFile::Store::copyBytes(std::int64_t offset, std::int64_t end, NewFile& newFile) {
  constexpr std::int64_t largestPiece = 1 << 18;
  std::vector<std::byte> piece;
  for (; offset < end; offset += std::ssize(piece)) {
    piece.resize(static_cast<std::size_t>(std::min(end - offset, largestPiece)));
    if (!file->read(offset, piece) || !newFile.write(piece)) return false;
  }
  return true;
}

TaggedRecordFile::TaggedRecordFile() = default;
TaggedRecordFile::~TaggedRecordFile() = default;
TaggedRecordFile::TaggedRecordFile(TaggedRecordFile&&) noexcept = default;
TaggedRecordFile& TaggedRecordFile::operator=(TaggedRecordFile&&) noexcept = default;

StoreStatus TaggedRecordFile::lockFor(Store& store) {
  holder_.clear();
  if (store.path.empty()) return StoreStatus::unreadable;  // Its folder can't be had.
  // The lock is a file of its own, since the store's file is replaced by each write.
  store.lock = FileLock(store.path + ".lock");
  holder_ = store.lock.holder();
  // Without a known holder it isn't another instance that stands in the way; the lock itself can't
  // be had.
  if (!store.lock.isHeld()) return holder_.empty() ? StoreStatus::unreadable : StoreStatus::inUse;
  // Only under the lock, because the unfinished file of a running instance would look the same as
  // one left behind.
  sweepUnfinishedFilesBeside(store.path);
  return StoreStatus::open;
}

StoreStatus TaggedRecordFile::open(const std::string& path) {
  // Finishes the last change and gives up the old lock first. If opening fails after this, the
  // store stays closed.
  close();
  auto store = std::make_unique<Store>(path);
  if (const StoreStatus status = lockFor(*store); status != StoreStatus::open) return status;
  // A missing file and an empty one both count as new, and `write` creates the empty directory.
  // `file` stays null then, which works because the records added later carry their own bytes.
  const bool isNew = getFileSize(path).value_or(0) == 0;
  if (!(isNew ? store->write() : store->load())) return StoreStatus::unreadable;
  store_ = std::move(store);
  return StoreStatus::open;
}

StoreStatus TaggedRecordFile::openForReading(const std::string& path) {
  close();
  auto store = std::make_unique<Store>(path);
  // Takes no lock, so `save` will refuse changes. A missing file is an error here and isn't
  // created.
  if (!store->load()) return StoreStatus::unreadable;
  store_ = std::move(store);
  return StoreStatus::open;
}

TaggedRecordFile TaggedRecordFile::scratchCopy() const {
  TaggedRecordFile copy;
  copy.store_ = std::make_unique<Store>("");
  copy.store_->isScratch = true;
  if (store_) {
    // Copies no record data: the open file and the bytes of new records are shared, and neither
    // changes any more. A copy of a closed store is open and empty.
    copy.store_->file = store_->file;
    copy.store_->directory = store_->directory;
  }
  return copy;
}

StoreStatus TaggedRecordFile::keepAt(const std::string& path) {
  auto store = std::make_unique<Store>(path);
  // Until the lock is held `store_` stays untouched, so a refusal leaves the scratch copy usable.
  // There must be a store here, as it is used without a check.
  if (const StoreStatus status = lockFor(*store); status != StoreStatus::open) return status;
  store->file = store_->file;
  store->directory = store_->directory;
  // `write` clears this when it succeeds. If it fails, the next `save` still finds something to
  // write.
  store->isChanged = true;
  store_ = std::move(store);
  (void)store_->write();
  return StoreStatus::open;
}

bool TaggedRecordFile::isAt(const std::string& path) const {
  std::error_code error;
  return store_ && std::filesystem::equivalent(store_->path, path, error);
}

bool TaggedRecordFile::wait() {
  return !store_ || store_->commits.wait();
}

bool TaggedRecordFile::close() {
  const bool isSafe = wait();
  store_.reset();
  return isSafe;
}

std::span<const TaggedRecordFile::Entry> TaggedRecordFile::entries() const {
  if (!store_) return {};
  return store_->directory;
}

const TaggedRecordFile::Entry* TaggedRecordFile::find(RecordType type, std::int32_t id) const {
  for (const Entry& entry : entries()) {
    if (entry.is(type, id)) return &entry;
  }
  return nullptr;
}

int TaggedRecordFile::countRecords(RecordType type) const {
  return static_cast<int>(recordIds(type).size());
}

std::vector<std::int32_t> TaggedRecordFile::recordIds(RecordType type) const {
  std::vector<std::int32_t> ids;
  for (const Entry& entry : entries()) {
    if (entry.used && entry.type == type) ids.push_back(entry.id);
  }
  return ids;
}

std::int32_t TaggedRecordFile::nextRecordIdFrom(RecordType type, std::int32_t floor, std::int32_t end) const {
  constexpr std::int32_t last = std::numeric_limits<std::int32_t>::max();
  // Free entries count as well, since they may remember deleted ids. With 128 in use, 130 and 2000
  // deleted and `floor` 127, the result is 2001, or 131 when `end` is 2000.
  std::int32_t highest = floor;
  for (const Entry& entry : entries())
    if (entry.type == type && entry.id < end) highest = std::max(highest, entry.id);
  return highest < last ? highest + 1 : findFreeRecordId(type, floor + 1, last).value_or(last);
}

// Unlike `nextRecordIdFrom` this looks at used entries alone, so it can give out the id of a
// deleted record again.
std::optional<std::int32_t> TaggedRecordFile::findFreeRecordId(RecordType type, std::int32_t from,
                                                               std::int32_t to) const {
  const std::vector<std::int32_t> ids = recordIds(type);
  const std::set<std::int32_t> taken(ids.begin(), ids.end());
  for (std::int32_t id = from; id < to; ++id) {
    if (!taken.contains(id)) return id;
  }
  return std::nullopt;
}

std::optional<std::int32_t> TaggedRecordFile::findRecordByName(RecordType type, std::string_view name) const {
  // Cut in the same way as a stored name, so that a name that was too long still finds its record.
  // Upper and lower case differ, and the first match in directory order wins.
  const std::string_view storedName = fittingText(name, nameSize - 1);
  for (const Entry& entry : entries()) {
    if (entry.used && entry.type == type && store_->readName(entry) == storedName) return entry.id;
  }
  return std::nullopt;
}

std::string TaggedRecordFile::getRecordName(RecordType type, std::int32_t id) const {
  const Entry* entry = find(type, id);
  return entry ? store_->readName(*entry) : "";
}

std::optional<std::size_t> TaggedRecordFile::getRecordSize(RecordType type, std::int32_t id) const {
  const Entry* entry = find(type, id);
  if (!entry) return std::nullopt;
  // Can't go below 0, because no used entry is smaller than its name.
  return static_cast<std::size_t>(entry->size) - nameSize;
}

std::optional<std::vector<std::byte>> TaggedRecordFile::readRecord(RecordType type, std::int32_t id) const {
  const std::optional<std::size_t> size = getRecordSize(type, id);
  if (!size) return std::nullopt;
  std::vector<std::byte> data(*size);
  if (!readExactly(type, id, data)) return std::nullopt;
  return data;
}

bool TaggedRecordFile::readExactly(RecordType type, std::int32_t id, std::span<std::byte> out) const {
  const Entry* entry = find(type, id);
  return entry && std::size_t(entry->size) == nameSize + out.size() && store_->read(*entry, nameSize, out);
}

bool TaggedRecordFile::writeRecord(RecordType type, std::int32_t id, std::span<const std::byte> data,
                                   std::string_view name) {
  if (!store_) return false;
  // When `put` finds no room, `changes` ends unsaved and restores the directory.
  Changes changes(*this);
  return store_->put(type, id, data, name) && changes.save();
}

bool TaggedRecordFile::deleteRecord(RecordType type, std::int32_t id) {
  // `find` also stops a closed store here, which `deleteIds` couldn't handle.
  return find(type, id) && deleteIds(type, {&id, 1});
}

bool TaggedRecordFile::deleteRecordsInIdRange(RecordType type, std::int32_t lowest, std::int32_t highest) {
  std::vector<std::int32_t> ids = recordIds(type);
  std::erase_if(ids, [&](std::int32_t id) { return !isInRange(id, lowest, highest); });
  // Nothing to delete counts as success, also in a closed store.
  return ids.empty() || deleteIds(type, ids);
}

// A deleted record leaves its type and id in a free entry for `nextRecordIdFrom`. With 128, 129,
// 130 and 2000 in use, deleting 129 leaves no trace because 130 is known; deleting 130 and 2000
// then leaves both, as neither 131 nor 2001 is.
bool TaggedRecordFile::deleteIds(RecordType type, std::span<const std::int32_t> ids) {
  Changes changes(*this);
  store_->isChanged = true;
  // 64 bits, so that the highest 32-bit id plus 1 doesn't overflow below.
  std::set<std::int64_t> known;
  for (Entry& entry : store_->directory) {
    if (entry.type != type) continue;
    known.insert(entry.id);
    if (std::ranges::find(ids, entry.id) != ids.end())
      entry = {.used = false, .type = type, .id = entry.id, .offset = 0, .size = 0, .bytes = nullptr};
  }
  // Only the last of a row of ids is needed to know which one is new.
  for (Entry& entry : store_->directory)
    if (!entry.used && entry.type == type && known.contains(std::int64_t(entry.id) + 1)) entry = {};
  return changes.save();
}

// Copies the entries, not the data of the records. It keeps a bare pointer to the `Store`, so the
// file must not be closed or opened anew while a `Changes` is unfinished.
TaggedRecordFile::Changes::Changes(TaggedRecordFile& file) : store_(file.store_.get()) {
  if (store_) store_->undo.push_back(store_->directory);
}

TaggedRecordFile::Changes::~Changes() {
  if (!store_) return;
  // Takes the newest copy, so nested groups have to end in the reverse order of their start, as
  // local variables do.
  store_->directory = std::move(store_->undo.back());
  store_->undo.pop_back();
}

bool TaggedRecordFile::Changes::save() {
  if (!store_ || !(store_->isScratch || store_->lock.isHeld())) return false;
  const bool isNested = store_->undo.size() > 1;
  // A change whose background step failed is still in the directory, so it is written again even
  // if nothing new came.
  const bool isUnsaved = store_->isChanged || store_->commits.result() == false;
  // After a failure the copy stays in `undo`, and the destructor goes back to it.
  if (!isNested && !store_->isScratch && isUnsaved && !store_->write()) return false;
  // Dropping the copy makes the changes stay. In a nested group they still depend on the outer
  // one, whose older copy can undo them.
  store_->undo.pop_back();
  store_ = nullptr;
  return true;
}

bool copyRecordsInIdRange(const TaggedRecordFile& source, TaggedRecordFile& target, RecordType type,
                          std::int32_t lowest, std::int32_t highest) {
  // Makes the many `writeRecord` calls nested, so they cost one write, and a refused record undoes
  // those copied before it.
  TaggedRecordFile::Changes changes(target);
  for (std::int32_t id : source.recordIds(type)) {
    if (!isInRange(id, lowest, highest)) continue;
    // A record that can't be read is left out and doesn't end the copying.
    const auto data = source.readRecord(type, id);
    if (data && !target.writeRecord(type, id, *data, source.getRecordName(type, id))) return false;
  }
  return changes.save();
}
