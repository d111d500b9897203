#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "settings/stores/record_list.h"
#include "widgets/dialog.h"

/// Shows the records in a combo box, with their ids as data, in place of the entries from `firstIndex` (from
/// 1) to those last `trailingCount`, which stay.
void fillComboFromRecords(const CblDialog& dialog, int combo, int firstIndex, int trailingCount,
                          const std::vector<ListedRecord>& records);

/// What the user may delete.
struct DeletableRecords {
  RecordType type;
  RecordListing listing{};
  /// Records that something else needs. They are kept, with a message.
  std::vector<std::int32_t> usedIds{};
  /// How the list calls a record; nothing to leave it out.
  std::function<std::optional<std::string>(const std::string& name)> showName{};
};

/// Lets the user choose records and deletes them, until the user closes the dialog.
void runDeleteRecordsDialog(QWidget* owner, const std::string& title, TaggedRecordFile& store,
                            const DeletableRecords& records);
