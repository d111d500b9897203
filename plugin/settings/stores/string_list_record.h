#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/string_table.h"
#include "settings/stores/record_store.h"

// Records of type "STR#" hold lists of texts.

/// The result is empty when the record is missing.
std::vector<std::string> readStringListRecord(const TaggedRecordFile& store, std::int32_t id);
bool writeStringListRecord(TaggedRecordFile& store, std::int32_t id, const std::vector<std::string>& list,
                           std::string_view name);

/// Makes the target's list the union of both. Texts that came in last stand first.
bool mergeStringListRecords(const TaggedRecordFile& source, std::int32_t sourceId, TaggedRecordFile& target,
                            std::int32_t targetId);

/// The parts of a text of the string table, which are separated by ';'.
std::vector<std::string> loadStringListFromStringTable(Text source);
/// Writes nothing when there is no such text.
bool writeStringListFromStringTable(TaggedRecordFile& store, Text source, std::int32_t id);
