/*
 * Turns the records of one type into the rows of a list. A record has to pass the id and size
 * limits first, then `shownName` decides by its name and strips the prefix. At the end the rows
 * are ordered by group and, if wanted, by name.
 */
#include "settings/stores/record_list.h"

#include <algorithm>

namespace {

bool beginsWithAny(const std::string& name, const std::vector<std::string>& prefixes) {
  return std::ranges::any_of(prefixes, [&](const std::string& prefix) { return name.starts_with(prefix); });
}

/// The name without its prefix; nothing when the list doesn't show it.
std::optional<std::string> shownName(const std::string& name, const RecordListing& listing) {
  // Exclusion is tested first, so it wins over a prefix that would let the name in.
  if (beginsWithAny(name, listing.excludedPrefixes)) return std::nullopt;
  if (listing.prefixes.empty()) return name;
  for (const std::string& prefix : listing.prefixes) {
    if (name.starts_with(prefix)) return name.substr(prefix.size());
  }
  return std::nullopt;
}

}  // namespace

std::vector<ListedRecord> listRecords(const TaggedRecordFile& store, RecordType type,
                                      const RecordListing& listing) {
  std::vector<ListedRecord> records;
  for (std::int32_t id : store.recordIds(type)) {
    if (id < listing.lowestId || (listing.dataSize && store.getRecordSize(type, id) != listing.dataSize))
      continue;
    if (const auto name = shownName(store.getRecordName(type, id), listing)) {
      records.push_back({id, *name, listing.secondGroupFrom && id >= *listing.secondGroupFrom});
    }
  }
  // With `isSorted` off, two rows of one group compare as equal, and the stable sort leaves them
  // in directory order.
  std::ranges::stable_sort(records, [&](const ListedRecord& a, const ListedRecord& b) {
    if (a.isInSecondGroup != b.isInSecondGroup) return b.isInSecondGroup;
    return listing.isSorted && a.name < b.name;
  });
  return records;
}
