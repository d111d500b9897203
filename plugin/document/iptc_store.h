#pragma once

#include <cstddef>
#include <cstdint>
#include <list>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "settings/stores/record_store.h"

/// "BL_IPTC.prf" keeps the captions of files that can't take them. An entry fits a file of the same name,
/// size and time of change. When the store is full it goes on in "BL_IPTC-2.prf", since an entry may be all
/// that is left of a caption. Any thread may make an object of its own.
class IptcStore {
 public:
  static constexpr int entriesPerFile = 980;

  enum class Access { read, change };
  /// Those that change the store wait for each other.
  explicit IptcStore(Access access = Access::read);

  bool isEmpty() const { return entries_.empty(); }
  std::optional<std::vector<std::byte>> find(const std::string& imagePath) const;
  /// The entry of a file that has just got a new path.
  std::optional<std::vector<std::byte>> findMoved(const std::string& oldPath,
                                                  const std::string& newPath) const;

  bool put(const std::string& imagePath, std::span<const std::byte> data);
  /// Tells whether there are entries of this very file, also for former states of it.
  bool knows(const std::string& imagePath) const { return !entriesOf(imagePath).empty(); }
  /// Removes these entries.
  void remove(const std::string& imagePath);
  /// An entry that the new file has got meanwhile stays.
  void follow(const std::string& oldPath, const std::string& newPath, bool isCopy);
  /// Nothing is changed without this call. It waits for the disk, and ends the object's use.
  [[nodiscard]] bool save();

 private:
  struct StoreFile {
    TaggedRecordFile records;
    std::optional<TaggedRecordFile::Changes> changes;
  };
  struct Entry {
    StoreFile* file = nullptr;
    std::int32_t id = 0;
    std::string name, path;
    std::uint64_t changedAt = 0, size = 0;
  };
  std::string pathOfNextFile() const;
  bool openNextFile();
  StoreFile* fileWithRoom();
  static std::optional<Entry> describe(const std::string& namePath, const std::string& filePath);
  const Entry* findEntry(const std::string& namePath, const std::string& filePath) const;
  std::optional<std::vector<std::byte>> dataOf(const Entry* entry) const;
  std::vector<Entry> entriesOf(const std::string& imagePath) const;
  bool isOf(const Entry& entry, const std::string& imagePath) const;
  void erase(const Entry& entry);
  bool write(StoreFile& file, const std::string& imagePath, std::span<const std::byte> data);
  bool replace(const std::vector<Entry>& old, const std::string& imagePath, std::span<const std::byte> data);

  Access access_;
  std::unique_lock<std::mutex> turn_;
  std::list<StoreFile> files_;
  std::vector<Entry> entries_;
};
