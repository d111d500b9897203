#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "settings/stores/record_list.h"

class QWidget;

/// What the user may delete.
struct DeletableRecords {
  RecordType type;
  RecordListing listing{};
  /// Records that something else needs. They are kept, with a message.
  std::vector<std::int32_t> usedIds{};
  /// With it, the records go on under this type for those who name them, see `retireRecord`.
  std::optional<RecordType> former{};
  /// How the list calls a record; nothing to leave it out.
  std::function<std::optional<std::string>(const std::string& name)> showName{};
};

/// Lets the user choose records and deletes them, until the user closes the dialog.
void runDeleteRecordsDialog(QWidget* owner, const std::string& title, TaggedRecordFile& store,
                            const DeletableRecords& records);
