#include "session/picture_stores.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <tuple>
#include <utility>

#include "platform/files/file_lock.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/text.h"
#include "session/recent_images.h"
#include "settings/stores/store_files.h"

namespace fs = std::filesystem;

namespace {

constexpr RecordType ownerType = "SrcP", formerOwnerType = "SrcF", markType = "SrcM", fileType = "SrcI",
                     leftType = "SrcN";
constexpr std::int32_t ownerId = 128;
constexpr std::size_t longestName = 62, digitCount = 16;
constexpr std::string_view fileStart = "BL (", fileEnd = ").prf";

std::string digitsOf(const PicturePrint& print) {
  std::array<char, digitCount + 1> digits{};
  std::snprintf(digits.data(), digits.size(), "%016lx", print.front());
  return digits.data();
}

/// Room is left for the digits and for a number behind them.
std::string nameBeforeDigits(const std::string& picturePath) {
  constexpr std::size_t room = sizeof(" _1000") - 1 + digitCount;
  return std::string(fittingText(imageDisplayName(picturePath), longestName - room)) + ' ';
}

TaggedRecordFile openToLook(const std::string& name) {
  TaggedRecordFile store;
  if (const std::string path = deviceStorePath(name); fileExists(path)) store.openForReading(path);
  return store;
}

std::optional<std::string> readPath(const TaggedRecordFile& store, RecordType type) {
  const auto path = store.readRecord(type, ownerId);
  if (!path) return std::nullopt;
  return std::string(reinterpret_cast<const char*>(path->data()), path->size());
}

/// The path of the picture that a store belongs to. Older stores don't tell.
std::optional<std::string> ownerOf(const TaggedRecordFile& store) {
  return readPath(store, ownerType);
}

/// Older stores have none, or one without a print.
PictureMark markOf(const TaggedRecordFile& store) {
  PictureMark mark;
  store.readRecord(markType, ownerId, mark);
  return mark;
}

/// These stay when a file is renamed.
struct FileIdentity {
  std::uint64_t number = 0, second = 0, nanosecond = 0;  ///< The times are those of its birth.

  bool operator==(const FileIdentity&) const = default;
};

FileIdentity identityOf(const std::string& path) {
  struct statx file {};
  if (statx(AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &file) != 0) return {};
  return {file.stx_ino, std::uint64_t(file.stx_btime.tv_sec), file.stx_btime.tv_nsec};
}

/// Memory cards and some network drives give a file another number with each mounting. There its path, size
/// and time count.
bool isStoreOf(const TaggedRecordFile& store, const std::string& path) {
  FileIdentity noted;
  if (!store.readRecord(fileType, ownerId, noted)) return false;
  const FileIdentity file = identityOf(path);
  if (ownerOf(store) == path && markOf(store).stamp == readFileStamp(path)) noted.number = file.number;
  return noted == file;
}

/// Counts from the end of both paths.
std::ptrdiff_t countCommonNames(const std::string& path, const std::string& other) {
  const auto end = std::mismatch(path.rbegin(), path.rend(), other.rbegin(), other.rend()).first;
  return std::count(path.rbegin(), end, '/');
}

/// The store's time stays: it tells when the user last worked on the picture.
template <class Change>
void changeUnused(const std::string& storeName, Change change) {
  const std::string path = deviceStorePath(storeName);
  std::error_code missing;
  const fs::file_time_type lastUse = fs::last_write_time(path, missing);
  TaggedRecordFile store;
  if (store.open(path) != StoreStatus::open) return;
  change(store);
  if (store.close()) fs::last_write_time(path, lastUse, missing);
}

/// Without a value its file is where it was.
std::optional<AfterLeaving> afterLeaving(const TaggedRecordFile& store) {
  AfterLeaving after{};
  return store.readRecord(leftType, ownerId, after) ? std::optional(after) : std::nullopt;
}

}  // namespace

PictureStores::PictureStores() : folder_(getPrefsFolder()) {
  std::error_code failure;
  for (const auto& entry : fs::directory_iterator(folder_, failure)) {
    const std::string_view path = entry.path().native(), file = path.substr(path.rfind('/') + 1);
    if (file.starts_with(fileStart) && file.ends_with(fileEnd))
      names_.emplace_back(file.substr(fileStart.size(), file.size() - fileStart.size() - fileEnd.size()));
  }
}

fs::file_time_type PictureStores::timeOf(const std::string& name) const {
  std::error_code missing;
  return fs::last_write_time(pathOf(name), missing);
}

std::string PictureStores::pathOf(const std::string& name) const {
  return joinPath(folder_, deviceStoreFileName(name));
}

std::optional<PictureStores::Found> PictureStores::find(const std::string& picturePath,
                                                        const PicturePrint& print) const {
  using Fit = std::tuple<bool, bool, std::ptrdiff_t, fs::file_time_type>;
  std::optional<std::pair<Fit, Found>> best;
  std::vector<std::string> left;
  const std::string digits = digitsOf(print);
  for (const std::string& name : names_) {
    if (name.find(digits) == name.npos) continue;
    const TaggedRecordFile store = openToLook(name);
    if (const PictureMark mark = markOf(store); !mark.hasPrint() || mark.print != print) continue;
    Found found{name, isStoreOf(store, picturePath), ownerOf(store).value_or(picturePath)};
    const auto after = afterLeaving(store);
    // A folder may have got its old name back.
    const auto formerPath = readPath(store, formerOwnerType);
    const std::string& place = formerPath && !fileExists(found.picturePath) ? *formerPath : found.picturePath;
    const bool isAtPath = place == picturePath && !after;
    found.wasLeft = !found.isOwn &&
                    (after || (!isStoreOf(store, place) && (isAtPath || readPicturePrint(place) != print)));
    if (found.wasLeft && !after) left.push_back(name);
    // Many programs write a new file in place of the old one. Versions of a picture go to another disk with
    // their names, and often with their folder.
    const auto namesInCommon =
        after == AfterLeaving::goesOn ? 0 : countCommonNames(found.picturePath, picturePath);
    const Fit fit(found.isOwn, isAtPath, namesInCommon, timeOf(name));
    if (!best || fit > best->first) best.emplace(fit, std::move(found));
  }
  if (!best || !best->second.isOwn) {
    if (auto older = findOlder(picturePath)) return older;
  }
  if (!best) return std::nullopt;
  best->second.left = std::move(left);
  return best->second;
}

/// Stores of earlier versions count for the path, and more than the work on a copy.
std::optional<PictureStores::Found> PictureStores::findOlder(const std::string& picturePath) const {
  const FileStamp stamp = readFileStamp(picturePath).value_or(FileStamp());
  for (const std::string& name : newestOfName(picturePath)) {
    const TaggedRecordFile store = openToLook(name);
    if (!store.isOpen() || afterLeaving(store) || ownerOf(store).value_or(picturePath) != picturePath)
      continue;
    const PictureMark mark = markOf(store);
    const bool isOlder =
        mark == PictureMark() || (!mark.hasPrint() && isSameButForCaptions(mark.stamp, stamp));
    if (isOlder) return Found{name, false, picturePath, true};
  }
  return std::nullopt;
}

std::optional<PictureStores::Found> PictureStores::find(const std::string& picturePath) const {
  const auto print = names_.empty() ? std::nullopt : readPicturePrint(picturePath);
  return print ? find(picturePath, *print) : std::nullopt;
}

TaggedRecordFile PictureStores::open(const std::string& picturePath) const {
  const auto found = find(picturePath);
  return found ? openToLook(found->name) : TaggedRecordFile();
}

/// A scanner may have given thousands of pictures one name.
std::vector<std::string> PictureStores::newestOfName(const std::string& picturePath) const {
  constexpr std::size_t mostLooks = 50;
  const std::string start = nameBeforeDigits(picturePath), older = imageDisplayName(picturePath);
  std::vector<std::pair<fs::file_time_type, std::string>> found;
  for (const std::string& name : names_)
    if (name.starts_with(start) || name == older) found.emplace_back(timeOf(name), name);
  std::ranges::sort(found, std::greater());
  std::vector<std::string> names;
  for (const auto& [time, name] : std::span(found).first(std::min(found.size(), mostLooks)))
    names.push_back(name);
  return names;
}

TaggedRecordFile PictureStores::openByStamp(const std::string& picturePath) const {
  for (const std::string& name : newestOfName(picturePath)) {
    TaggedRecordFile store = openToLook(name);
    if (markOf(store).stamp == readFileStamp(picturePath)) return store;
  }
  return {};
}

TaggedRecordFile PictureStores::openFormer(const std::string& picturePath, const PicturePrint& print,
                                           const std::string& recentName) const {
  std::vector<std::string> names = newestOfName(picturePath);
  if (!recentName.empty()) names.insert(names.begin(), recentName);
  for (const std::string& name : names) {
    TaggedRecordFile store = openToLook(name);
    if (ownerOf(store) == picturePath && markOf(store).print != print) return store;
  }
  return {};
}

std::string imageDisplayName(std::string_view path) {
  return std::string(fittingText(textFromBytes(getFileNamePart(path)), longestName));
}

std::string deviceStorePath(std::string_view storeName) {
  return joinPath(getPrefsFolder(), deviceStoreFileName(storeName));
}

std::string newStoreName(const std::string& picturePath, const PicturePrint& print) {
  const std::string name = nameBeforeDigits(picturePath) + digitsOf(print);
  std::string free = name;
  for (int number = 1; fileExists(deviceStorePath(free)); ++number)
    free = name + '_' + std::to_string(number);
  return free;
}

void claimStore(TaggedRecordFile& store, const std::string& picturePath, const PicturePrint& print) {
  TaggedRecordFile::Changes changes(store);
  const PictureMark mark{readFileStamp(picturePath).value_or(FileStamp()), print};
  store.writeRecord(markType, ownerId, mark, "");
  const FileIdentity file = identityOf(picturePath);
  // The paths in a copy are those of the other file.
  if (FileIdentity noted; store.readRecord(fileType, ownerId, noted) && noted != file) {
    store.deleteRecord(ownerType, ownerId);
    store.deleteRecord(formerOwnerType, ownerId);
  }
  store.writeRecord(fileType, ownerId, file, "");
  store.deleteRecord(leftType, ownerId);
  (void)changes.save();
}

void noteNewFile(TaggedRecordFile& store, const std::string& picturePath) {
  claimStore(store, picturePath, markOf(store).print);
  noteStorePath(store, picturePath);
}

void followRewrittenFile(const std::optional<PictureStores::Found>& before, const std::string& picturePath,
                         const std::function<void(TaggedRecordFile& store)>& change) {
  if (!before || !before->isOwn) return;
  changeUnused(before->name, [&](TaggedRecordFile& store) {
    noteNewFile(store, picturePath);
    if (change) change(store);
  });
}

void noteStorePath(TaggedRecordFile& store, const std::string& picturePath) {
  const auto former = ownerOf(store);
  if (former == picturePath) return;
  if (former) store.writeRecord(formerOwnerType, ownerId, std::as_bytes(std::span(*former)), "");
  store.writeRecord(ownerType, ownerId, std::as_bytes(std::span(picturePath)), "");
}

void noteLeft(const std::string& storeName, AfterLeaving after) {
  changeUnused(storeName, [&](TaggedRecordFile& store) { store.writeRecord(leftType, ownerId, after, ""); });
}

void nameOlderStoresByPath() {
  const PictureStores all;
  for (const std::string& name : all.names()) {
    const TaggedRecordFile store = openToLook(name);
    const auto owner = ownerOf(store);
    if (!owner || markOf(store).hasPrint() || name.starts_with(nameBeforeDigits(*owner))) continue;
    std::error_code failure;
    fs::rename(all.pathOf(name), deviceStorePath(newStoreName(*owner, {})), failure);
  }
}

std::map<std::string, std::string> listPictureStores() {
  std::map<std::string, std::string> stores;
  const PictureStores all;
  for (const std::string& name : all.names()) {
    if (const TaggedRecordFile store = openToLook(name); store.isOpen())
      stores[deviceStorePath(name)] = getFileNamePart(ownerOf(store).value_or(name));
  }
  return stores;
}

static void whileUnused(const std::string& storeName,
                        const std::function<void(const std::string& path)>& work) {
  const std::string path = deviceStorePath(storeName), lockFile = path + ".lock";
  const FileLock lock(lockFile);
  if (!lock.holder().empty()) return;
  work(path);
  std::error_code missing;
  if (!fileExists(path)) fs::remove(lockFile, missing);
}

void deletePreviews(const std::string& storeName) {
  whileUnused(storeName,
              [&](const std::string&) { deletePreviewCacheFiles(storeName, imageSourceKind, true, true); });
}

void deletePictureStore(const std::string& storeName) {
  deletePreviews(storeName);
  whileUnused(storeName, [](const std::string& path) {
    std::error_code missing;
    fs::remove(path, missing);
  });
}

void limitPictureStores(std::int64_t mostBytes, const Progress& progress) {
  const PictureStores all;
  std::int64_t bytes = 0;
  std::vector<std::pair<fs::file_time_type, std::string>> oldest;
  for (const std::string& name : all.names()) {
    progress.throwIfCancelled();
    bytes += getFileSize(all.pathOf(name)).value_or(0);
    oldest.emplace_back(all.timeOf(name), name);
  }
  std::ranges::sort(oldest);
  for (const auto& [time, name] : oldest) {
    if (bytes <= mostBytes) return;
    progress.throwIfCancelled();
    const TaggedRecordFile store = openToLook(name);
    const PictureMark mark = markOf(store);
    const std::string owner = ownerOf(store).value_or("");
    if (!mark.hasPrint() || isSamePicture(mark, owner) || !readPicturePrint(owner)) continue;
    bytes -= getFileSize(deviceStorePath(name)).value_or(0);
    deletePictureStore(name);
  }
}
