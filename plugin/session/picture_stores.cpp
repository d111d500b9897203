#include "session/picture_stores.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QCryptographicHash>
#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <set>
#include <utility>

#include "document/image_profile.h"
#include "platform/files/file_lock.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/new_file.h"
#include "platform/files/paths.h"
#include "platform/text.h"
#include "session/recent_images.h"
#include "settings/stores/store_files.h"

namespace fs = std::filesystem;

namespace {

constexpr RecordType ownerType = "SrcP", formerOwnerType = "SrcF", markType = "SrcM", fileType = "SrcI",
                     workType = "Work";
constexpr std::int32_t ownerId = 128;
constexpr std::size_t longestName = 62, numberDigits = 8;
constexpr std::string_view fileStart = "BL (", fileEnd = ").prf";

/// Two numbers of a mark, for the name of its store.
using PictureKey = std::array<std::uint32_t, 2>;

PictureKey keyOf(const PictureMark& mark) {
  return {std::uint32_t(mark.print.front() >> 32), std::uint32_t(mark.print.front())};
}

/// The digits stand behind the last blank. A number may follow, since copies of a picture have equal ones.
std::optional<PictureKey> keyInName(std::string_view name) {
  const std::string_view digits = name.substr(name.rfind(' ') + 1);
  PictureKey key{};
  if (digits.size() < key.size() * numberDigits) return std::nullopt;
  for (std::size_t i = 0; i < key.size(); ++i) {
    const std::string_view number = digits.substr(i * numberDigits, numberDigits);
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), key[i], 16);
    if (error != std::errc() || end != number.data() + number.size()) return std::nullopt;
  }
  return key;
}

/// Room is left for the digits and for a number behind them.
std::string nameBeforeKey(const std::string& picturePath) {
  constexpr std::size_t room = sizeof(" 0123456789abcdef_1000") - 1;
  return std::string(fittingText(imageDisplayName(picturePath), longestName - room)) + ' ';
}

/// What earlier versions called the store of a picture at this path.
std::array<std::string, 2> formerNamesFor(const std::string& path) {
  const QByteArray hash =
      QCryptographicHash::hash(QByteArray::fromStdString(path), QCryptographicHash::Sha256);
  const std::string mark = ' ' + hash.toHex().left(numberDigits).toStdString(), name = imageDisplayName(path);
  return {name, std::string(fittingText(name, longestName - mark.size())) + mark};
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

/// The path of the picture that a store belongs to. Earlier versions didn't always note it.
std::optional<std::string> ownerOf(const TaggedRecordFile& store) {
  return readPath(store, ownerType);
}

std::optional<PictureMark> markOf(const TaggedRecordFile& store) {
  PictureMark mark;
  return store.readRecord(markType, ownerId, mark) ? std::optional(mark) : std::nullopt;
}

/// Stores of earlier versions don't tell.
bool mayHoldWork(const TaggedRecordFile& store) {
  return !markOf(store) || store.getRecordSize(workType, ownerId);
}

fs::file_time_type timeOf(const std::string& name) {
  std::error_code missing;
  return fs::last_write_time(deviceStorePath(name), missing);
}

/// A file whose whole folder is missing or empty, or that can't be looked at just now, may come back: its
/// disk isn't there.
bool isDeleted(const std::string& path) {
  std::error_code failure;
  const std::string folder = getFolderOfPath(path);
  return fs::symlink_status(path, failure).type() == fs::file_type::not_found && isDirectory(folder) &&
         !fs::is_empty(folder, failure) && !failure;
}

/// Its disk may come back.
bool isOutOfReach(const std::string& path) {
  return !fileExists(path) && !isDeleted(path);
}

/// A file's number and the time of its birth stay when it is renamed. Memory cards give other numbers each
/// time, perhaps that of a copy.
using FileIdentity = std::array<std::uint64_t, 3>;

FileIdentity identityOf(const std::string& path) {
  struct statx file {};
  if (statx(AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &file) != 0) return {};
  return {file.stx_ino, std::uint64_t(file.stx_btime.tv_sec), file.stx_btime.tv_nsec};
}

/// Whether a store was made for this very file, whatever its name is by now. A copy often has the time of its
/// original, and many programs write a new file in place of the old.
enum class Likeness { none, sameTime, sameFile };

Likeness likenessOf(const std::string& path, const TaggedRecordFile& store, const PictureMark& noted) {
  FileIdentity identity{};
  if (store.readRecord(fileType, ownerId, identity) && identity == identityOf(path))
    return Likeness::sameFile;
  return readFileStamp(path) == noted.stamp ? Likeness::sameTime : Likeness::none;
}

/// How well a store fits a picture of its content: copies of one picture each have their own. The greatest
/// claim counts.
struct Claim {
  /// Another file that the store belongs to.
  enum class Owner { stands, away, none };
  Owner owner = Owner::none;
  Likeness likeness = Likeness::none;
  bool isAtPath = false;
  fs::file_time_type changed = {};

  auto operator<=>(const Claim&) const = default;
};

Claim claimOn(const TaggedRecordFile& store, const PictureMark& noted, const std::string& picturePath) {
  const std::string owner = ownerOf(store).value_or(picturePath);
  Claim claim{.likeness = likenessOf(picturePath, store, noted)};
  std::error_code missing;
  // A file may have several paths.
  claim.isAtPath = fs::equivalent(owner, picturePath, missing) ||
                   (!fileExists(owner) && readPath(store, formerOwnerType) == picturePath);
  if (claim.isAtPath) return claim;
  if (isSamePicture(noted, owner) && claim.likeness <= likenessOf(owner, store, noted)) {
    claim.owner = Claim::Owner::stands;
  } else if (isOutOfReach(owner)) {
    claim.owner = Claim::Owner::away;
  }
  return claim;
}

}  // namespace

PictureStores::PictureStores() {
  std::error_code failure;
  for (const auto& entry : fs::directory_iterator(getPrefsFolder(), failure)) {
    const std::string file = entry.path().filename().string();
    if (file.starts_with(fileStart) && file.ends_with(fileEnd))
      names_.push_back(file.substr(fileStart.size(), file.size() - fileStart.size() - fileEnd.size()));
  }
  std::ranges::sort(names_);
  for (std::size_t i = 0; i < names_.size(); ++i) {
    if (const auto key = keyInName(names_[i]))
      for (const std::uint32_t number : *key) byContent_.emplace(number, i);
  }
}

std::optional<PictureStores::Found> PictureStores::find(const std::string& picturePath) const {
  std::optional<std::pair<Claim, Found>> best;
  const auto offer = [&](const Claim& claim, const Found& found) {
    if (!best || claim > best->first) best.emplace(claim, found);
  };
  // Until their next saving, stores of earlier versions count by their path.
  for (const std::string& name : formerNamesFor(picturePath)) {
    const TaggedRecordFile store = openToLook(name);
    if (store.isOpen() && !markOf(store) && ownerOf(store).value_or(picturePath) == picturePath)
      offer({.isAtPath = true, .changed = timeOf(name)}, {name, false, picturePath, mayHoldWork(store)});
  }
  const auto mark = byContent_.empty() ? std::nullopt : markPicture(picturePath);
  if (!mark) return best ? std::optional(best->second) : std::nullopt;

  std::set<std::string> candidates;
  const auto [first, last] = byContent_.equal_range(keyOf(*mark).front());
  for (auto one = first; one != last; ++one) candidates.insert(names_[one->second]);
  const std::string start = nameBeforeKey(picturePath);
  for (auto name = std::ranges::lower_bound(names_, start); name != names_.end() && name->starts_with(start);
       ++name)
    candidates.insert(*name);
  for (const std::string& name : candidates) {
    const TaggedRecordFile store = openToLook(name);
    const auto noted = markOf(store);
    const bool isNoted =
        noted && (noted->hasPrint() ? noted->print == mark->print
                                    : noted->stamp == mark->stamp && ownerOf(store) == picturePath);
    if (!isNoted) continue;
    Claim claim = claimOn(store, *noted, picturePath);
    claim.changed = timeOf(name);
    offer(claim, {name, claim.owner != Claim::Owner::none, ownerOf(store).value_or(picturePath),
                  mayHoldWork(store)});
  }
  return best ? std::optional(best->second) : std::nullopt;
}

TaggedRecordFile PictureStores::open(const std::string& picturePath) const {
  const auto found = find(picturePath);
  return found ? openToLook(found->name) : TaggedRecordFile();
}

TaggedRecordFile PictureStores::openFormer(const std::string& picturePath, const PictureMark& mark,
                                           const std::string& recentName) const {
  constexpr std::size_t mostLooks = 20;
  const std::string start = nameBeforeKey(picturePath);
  std::vector<std::pair<fs::file_time_type, std::string>> ofThisName{{timeOf(recentName), recentName}};
  for (auto name = std::ranges::lower_bound(names_, start); name != names_.end() && name->starts_with(start);
       ++name)
    ofThisName.emplace_back(timeOf(*name), *name);
  std::ranges::sort(ofThisName, std::greater());
  if (ofThisName.size() > mostLooks) ofThisName.resize(mostLooks);
  for (const auto& [changed, name] : ofThisName) {
    TaggedRecordFile store = openToLook(name);
    if (ownerOf(store) != picturePath) continue;
    const auto noted = markOf(store);
    if (noted && noted->print != mark.print)
      return store.getRecordSize(workType, ownerId) ? std::move(store) : TaggedRecordFile();
  }
  return {};
}

std::string imageDisplayName(std::string_view path) {
  return std::string(fittingText(textFromBytes(getFileNamePart(path)), longestName));
}

std::string deviceStorePath(std::string_view storeName) {
  return joinPath(getPrefsFolder(), deviceStoreFileName(storeName));
}

std::string newStoreName(const std::string& picturePath, const PictureMark& mark) {
  std::string name = nameBeforeKey(picturePath);
  for (const std::uint32_t number : keyOf(mark)) {
    std::array<char, numberDigits + 1> digits{};
    std::snprintf(digits.data(), digits.size(), "%08x", number);
    name += digits.data();
  }
  std::string free = name;
  for (int number = 1; fileExists(deviceStorePath(free)); ++number)
    free = name + '_' + std::to_string(number);
  return free;
}

void claimStore(TaggedRecordFile& store, const std::string& picturePath, const PictureMark& mark) {
  TaggedRecordFile::Changes changes(store);
  // If only its folder was renamed, it may get its old name back, and goes on with what was done meanwhile.
  if (const auto former = ownerOf(store); former && isOutOfReach(*former))
    store.writeRecord(formerOwnerType, ownerId, std::as_bytes(std::span(*former)), "");
  if (markOf(store) != mark) store.writeRecord(markType, ownerId, mark, "");
  store.writeRecord(fileType, ownerId, identityOf(picturePath), "");
  (void)changes.save();
}

void noteStorePath(TaggedRecordFile& store, const std::string& picturePath) {
  if (ownerOf(store) != picturePath)
    store.writeRecord(ownerType, ownerId, std::as_bytes(std::span(picturePath)), "");
}

void noteWork(TaggedRecordFile& store) {
  if (!store.getRecordSize(workType, ownerId)) store.writeRecord(workType, ownerId, std::uint8_t{1}, "");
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

void deletePictureStore(const std::string& storeName) {
  whileUnused(storeName, [&](const std::string& path) {
    deletePreviewCacheFiles(storeName, imageSourceKind, true, true);
    std::error_code missing;
    fs::remove(path, missing);
  });
}

void forgetPicture(const std::string& storeName) {
  whileUnused(storeName, [&](const std::string& path) {
    deletePreviewCacheFiles(storeName, imageSourceKind, true, true);
    const TaggedRecordFile store = openToLook(storeName);
    std::error_code missing;
    if (!mayHoldWork(store) && !hasChosenProfile(store)) fs::remove(path, missing);
  });
}

std::string renewStoreName(const std::string& storeName, const std::string& picturePath,
                           const PictureMark& mark) {
  if (keyInName(storeName) == keyOf(mark)) return storeName;
  std::string name = storeName;
  whileUnused(storeName, [&](const std::string& path) {
    const std::string renewed = newStoreName(picturePath, mark);
    if (renameWithoutReplacing(path, deviceStorePath(renewed)) != 0) return;
    deletePreviewCacheFiles(storeName, imageSourceKind, true, true);
    name = renewed;
  });
  return name;
}

/// Adds the stores of all pictures in a folder, whatever their names are by now.
static void addStoresOf(const std::string& folder, const PictureStores& all, std::set<std::string>& names,
                        const Progress& progress) {
  std::error_code failure;
  for (const auto& file : fs::directory_iterator(folder, failure)) {
    progress.throwIfCancelled();
    if (const auto store = all.find(file.path())) names.insert(store->name);
  }
}

void limitPictureStores(std::int64_t mostBytes, const Progress& progress) {
  const PictureStores all;
  std::int64_t bytes = 0;
  for (const std::string& name : all.names()) bytes += getFileSize(deviceStorePath(name)).value_or(0);
  if (bytes <= mostBytes) return;

  struct Orphan {
    bool hasWork;
    fs::file_time_type changed;
    std::string name, folder;
    auto operator<=>(const Orphan&) const = default;
  };
  std::vector<Orphan> orphans;
  for (const std::string& name : all.names()) {
    progress.throwIfCancelled();
    const TaggedRecordFile store = openToLook(name);
    if (const auto owner = ownerOf(store); owner && isDeleted(*owner))
      orphans.push_back({mayHoldWork(store), timeOf(name), name, getFolderOfPath(*owner)});
  }
  std::ranges::sort(orphans);
  // Other programs rename pictures without a word. Looking for these takes long, so it makes room for a
  // while.
  const std::int64_t fewerBytes = mostBytes / 10 * 9;
  std::set<std::string> searchedFolders, needed;
  for (const Orphan& orphan : orphans) {
    if (bytes <= fewerBytes) return;
    if (searchedFolders.insert(orphan.folder).second) addStoresOf(orphan.folder, all, needed, progress);
    if (needed.contains(orphan.name)) continue;
    bytes -= getFileSize(deviceStorePath(orphan.name)).value_or(0);
    deletePictureStore(orphan.name);
  }
}
