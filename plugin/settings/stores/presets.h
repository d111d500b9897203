#pragma once

#include <cstddef>
#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "settings/stores/record_store.h"

// A preset is a record that the user has given a name.

using RecordBytes = std::vector<std::byte>;

template <RecordValue Record>
RecordBytes bytesOfRecord(const Record& record) {
  const auto bytes = std::as_bytes(std::span(&record, 1));
  return {bytes.begin(), bytes.end()};
}

/// It gives nothing unless the size is exactly right.
template <RecordValue Record>
std::optional<Record> recordFromBytes(std::span<const std::byte> bytes) {
  if (bytes.size() != sizeof(Record)) return {};
  Record record;
  std::memcpy(static_cast<void*>(&record), bytes.data(), sizeof record);
  return record;
}

/// Takes the place of the preset with this name in one step; after a failure that one is still there. With
/// `former`, an id stands for the same data for ever, see `retireRecord`.
[[nodiscard]] bool savePreset(TaggedRecordFile& store, RecordType type, const std::string& name,
                              std::span<const std::byte> data, std::optional<RecordType> former = {});

/// Takes the record out of the lists. Whoever names its id still finds it, under the type `former`.
[[nodiscard]] bool retireRecord(TaggedRecordFile& store, RecordType type, RecordType former, std::int32_t id);

/// Makes a record of another store fit for ours; nothing leaves it out.
using PresetCheck = std::function<std::optional<RecordBytes>(const RecordBytes& foreign)>;

/// Adds the presets of another store, all or none. One whose name is taken gets its id behind the name.
[[nodiscard]] bool importPresets(const TaggedRecordFile& source, TaggedRecordFile& target, RecordType type,
                                 const PresetCheck& check);

/// The records of one type as they are at one moment, for Undo and Cancel.
class RecordsCopy {
 public:
  RecordsCopy(const TaggedRecordFile& store, RecordType type);
  /// Makes the store's records of the type these again, in one step.
  [[nodiscard]] bool restore(TaggedRecordFile& store) const;

 private:
  struct Record {
    std::int32_t id;
    std::string name;
    RecordBytes data;
    bool operator==(const Record&) const = default;
  };
  RecordType type_;
  std::vector<Record> records_;
};
