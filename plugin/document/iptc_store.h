#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "settings/stores/record_store.h"

/// "BL_IPTC.prf" keeps the captions of files that can't take them. An entry fits a file of the same name,
/// size and time of change. Any thread may make an object of its own.
class IptcStore {
 public:
  static constexpr std::size_t mostEntries = 980;

  enum class Access { read, change };
  /// Those that change the store wait for each other.
  explicit IptcStore(Access access = Access::read);

  bool isEmpty() const { return entries_.empty(); }
  std::optional<std::vector<std::byte>> find(const std::string& imagePath) const;
  /// The entry of a file that has just got a new path.
  std::optional<std::vector<std::byte>> findMoved(const std::string& oldPath,
                                                  const std::string& newPath) const;

  /// The oldest entry gives way when the store is full.
  bool put(const std::string& imagePath, std::span<const std::byte> data);
  void remove(const std::string& imagePath);
  /// An entry that the new file has got meanwhile stays.
  void follow(const std::string& oldPath, const std::string& newPath, bool isCopy);
  /// Nothing is changed without this call. It waits for the disk, and ends the object's use.
  [[nodiscard]] bool save();

 private:
  struct Entry {
    std::int32_t id = 0;
    std::string name, path;
    std::uint64_t storedAt = 0, changedAt = 0, size = 0;
  };
  static std::optional<Entry> describe(const std::string& namePath, const std::string& filePath);
  const Entry* findEntry(const std::string& namePath, const std::string& filePath) const;
  std::optional<std::vector<std::byte>> dataOf(const Entry* entry) const;
  void erase(std::int32_t id);

  std::unique_lock<std::mutex> turn_;
  TaggedRecordFile file_;
  std::optional<TaggedRecordFile::Changes> changes_;
  std::vector<Entry> entries_;
};
