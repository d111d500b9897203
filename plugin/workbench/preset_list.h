#pragma once

#include <QObject>
#include <functional>
#include <string>
#include <vector>

#include "platform/string_table.h"
#include "settings/stores/presets.h"
#include "settings/stores/record_list.h"
#include "widgets/dialog.h"

class Workbench;

/// One kind of presets in the application store, and how it meets the values that a window edits.
struct Presets {
  RecordType type;
  /// The values of the moment as a record.
  std::function<RecordBytes()> current;
  /// Takes over the values of a record, which may be of any size and age.
  std::function<void(const RecordBytes& record)> apply;
  /// It tells whether the record holds the values of the moment; without it, whether it equals `current`.
  std::function<bool(const RecordBytes& record)> matches = {};

  Text namePrompt = Text::none;
  std::string namePrefix{};  ///< the proposed name, before the record's id
  RecordListing listing = {.isSorted = true};
  /// With it, whoever names a preset by its id keeps it when it is replaced or deleted, see `retireRecord`.
  std::optional<RecordType> former = {};
  /// Presets that something else needs, and that can't be deleted.
  std::function<std::vector<std::int32_t>()> usedIds = {};

  /// With it the list offers the import from another store.
  PresetCheck checkImported = {};
  /// Further types that come along with an import, under the same check.
  std::vector<RecordType> alsoImported = {};

  /// A command among the presets.
  struct Entry {
    Text text;
    std::function<void()> run;
  };
  std::vector<Entry> entries = {};      ///< stand before those for importing, deleting and saving
  std::vector<Entry> lastEntries = {};  ///< stand behind them
  Text importText = Text::importEntry, deleteText = Text::deleteEntry, saveText = Text::saveEntry;
  Text importTitle = Text::chooseStoreFile;
};

// What the list does, for menus of presets. Each asks and tells the user what is needed.

void saveCurrentAsPreset(QWidget* owner, TaggedRecordFile& store, const Presets& presets);
void deletePresets(QWidget* owner, TaggedRecordFile& store, const Presets& presets);
void importPresetsFromFile(QWidget* owner, Workbench& workbench, const Presets& presets);
/// Lets the user choose another program's store, opens `foreign` on it for reading and returns its path.
/// The workbench's own stores are refused, and those that `isInUse` names.
std::optional<std::string> chooseForeignStore(QWidget* owner, Workbench& workbench, TaggedRecordFile& foreign,
                                              Text title,
                                              const std::function<bool(const std::string&)>& isInUse = {});

/// Makes a combo box the list of some presets: choose, save, replace, delete, import. It follows the frame,
/// and shows the preset that matches or else the entry for saving. The combo box owns it.
class PresetList : public QObject {
 public:
  static PresetList& attach(CblDialog& dialog, int combo, Workbench& workbench, Presets presets);

  /// A list whose kind depends on a mode changes it with this.
  void setPresets(Presets presets);
  void refill();
  /// Call it for values that aren't the frame's or the preferences'.
  void selectMatching();

 private:
  PresetList(CblDialog& dialog, int combo, Workbench& workbench, Presets presets);
  std::vector<Presets::Entry> commands();
  int saveIndex() const;
  void choose(int index);

  struct Listed {
    int index;  ///< in the combo box, from 1
    RecordBytes record;
  };
  CblDialog& dialog_;
  int combo_;
  Workbench& workbench_;
  Presets presets_;
  std::vector<Listed> listed_;
};
