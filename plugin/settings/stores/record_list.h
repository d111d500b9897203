#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "settings/stores/record_store.h"

/// Which records a list offers, and how.
struct RecordListing {
  std::int32_t lowestId = std::numeric_limits<std::int32_t>::min();
  std::optional<std::size_t> dataSize{};  ///< only records of this size
  /// Records from this id on stand behind the others, after a line.
  std::optional<std::int32_t> secondGroupFrom{};
  std::vector<std::string> prefixes{};  ///< only names that begin with one of these, which isn't shown
  std::vector<std::string> excludedPrefixes{};
  bool isSorted = false;
};

struct ListedRecord {
  std::int32_t id = 0;
  std::string name;
  bool isInSecondGroup = false;

  bool operator==(const ListedRecord&) const = default;
};

std::vector<ListedRecord> listRecords(const TaggedRecordFile& store, RecordType type,
                                      const RecordListing& listing = {});
