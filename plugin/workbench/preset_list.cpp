#include "workbench/preset_list.h"

#include <QComboBox>
#include <algorithm>

#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "settings/ui/record_lists.h"
#include "widgets/controls/combo_items.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"
#include "workbench/workbench.h"

namespace {

void tell(QWidget* owner, Text text, const std::string& name) {
  showError(fillText(text, {name}), owner);
}

}  // namespace

void saveCurrentAsPreset(QWidget* owner, TaggedRecordFile& store, const Presets& presets) {
  const std::string proposal = presets.namePrefix + std::to_string(store.nextRecordId(presets.type));
  const auto name = askForName(owner, proposal, presets.namePrompt, [&](const std::string& typed) {
    return !store.findRecordByName(presets.type, typed) ||
           askYesNo(Text::warningCaption, Text::askReplaceRecord, owner) == Answer::yes;
  });
  if (name && !savePreset(store, presets.type, *name, presets.current(), presets.former))
    tell(owner, Text::presetNotSaved, *name);
}

void deletePresets(QWidget* owner, TaggedRecordFile& store, const Presets& presets) {
  DeletableRecords records{presets.type, presets.listing};
  records.listing.lowestId = std::max(records.listing.lowestId, firstUserRecordId);
  if (presets.usedIds) records.usedIds = presets.usedIds();
  records.former = presets.former;
  runDeleteRecordsDialog(owner, "Resourcen Löschen", store, records);
}

std::optional<std::string> chooseForeignStore(QWidget* owner, Workbench& workbench, TaggedRecordFile& foreign,
                                              Text title,
                                              const std::function<bool(const std::string&)>& isInUse) {
  auto path =
      showOpenFileDialog(owner, {.title = stringText(title),
                                 .filters = {{stringText(Text::storeFiles), stringText(Text::storePattern)}},
                                 .folder = getPrefsFolder()});
  if (!path) return {};
  const bool isOurs =
      workbench.appStore().isAt(*path) || workbench.deviceStore().isAt(*path) || (isInUse && isInUse(*path));
  if (!isOurs && foreign.openForReading(*path) == StoreStatus::open) return path;
  tell(owner, isOurs ? Text::storeIsOpen : Text::presetsNotImported, *path);
  return {};
}

void importPresetsFromFile(QWidget* owner, Workbench& workbench, const Presets& presets) {
  TaggedRecordFile foreign;
  const auto path = chooseForeignStore(owner, workbench, foreign, presets.importTitle);
  if (!path) return;
  const auto importAll = [&] {
    TaggedRecordFile& store = workbench.appStore();
    TaggedRecordFile::Changes changes(store);
    const auto import = [&](RecordType type) {
      return importPresets(foreign, store, type, presets.checkImported);
    };
    return import(presets.type) && std::ranges::all_of(presets.alsoImported, import) && changes.save();
  };
  if (!importAll()) tell(owner, Text::presetsNotImported, *path);
}

PresetList& PresetList::attach(CblDialog& dialog, int combo, Workbench& workbench, Presets presets) {
  return *new PresetList(dialog, combo, workbench, std::move(presets));
}

PresetList::PresetList(CblDialog& dialog, int combo, Workbench& workbench, Presets presets)
    : QObject(item<QComboBox>(dialog, combo)),
      dialog_(dialog),
      combo_(combo),
      workbench_(workbench),
      presets_(std::move(presets)) {
  connect(item<QComboBox>(dialog, combo), &QComboBox::activated, this, [this](int row) { choose(row + 1); });
  connect(&workbench, &Workbench::frameChanged, this, &PresetList::selectMatching);
  connect(&workbench, &Workbench::preferencesChanged, this, &PresetList::selectMatching);
  refill();
}

void PresetList::setPresets(Presets presets) {
  presets_ = std::move(presets);
  refill();
}

std::vector<Presets::Entry> PresetList::commands() {
  std::vector<Presets::Entry> all = presets_.entries;
  TaggedRecordFile& store = workbench_.appStore();
  if (presets_.checkImported) {
    all.push_back({presets_.importText, [this] { importPresetsFromFile(&dialog_, workbench_, presets_); }});
  }
  all.push_back({presets_.deleteText, [this, &store] { deletePresets(&dialog_, store, presets_); }});
  all.push_back({presets_.saveText, [this, &store] { saveCurrentAsPreset(&dialog_, store, presets_); }});
  all.insert(all.end(), presets_.lastEntries.begin(), presets_.lastEntries.end());
  return all;
}

int PresetList::saveIndex() const {
  return comboGetCount(dialog_, combo_) - int(presets_.lastEntries.size());
}

void PresetList::refill() {
  const TaggedRecordFile& store = workbench_.appStore();
  comboClear(dialog_, combo_);
  listed_.clear();
  bool isInSecondGroup = false;
  for (const ListedRecord& preset : listRecords(store, presets_.type, presets_.listing)) {
    auto record = store.readRecord(presets_.type, preset.id);
    if (!record) continue;
    const bool beginsGroup = !std::exchange(isInSecondGroup, preset.isInSecondGroup) && isInSecondGroup;
    if (beginsGroup && !listed_.empty()) comboAddSeparator(dialog_, combo_);
    comboAddString(dialog_, combo_, preset.name);
    listed_.push_back({comboGetCount(dialog_, combo_), std::move(*record)});
  }
  if (!listed_.empty()) comboAddSeparator(dialog_, combo_);
  for (const Presets::Entry& entry : commands())
    comboAddString(dialog_, combo_, QString::fromStdString(stringText(entry.text)).trimmed().toStdString());
  comboSetSelection(dialog_, combo_, saveIndex());
  selectMatching();
}

void PresetList::selectMatching() {
  const RecordBytes current = presets_.matches || listed_.empty() ? RecordBytes() : presets_.current();
  const auto matches = [&](const Listed& preset) {
    return presets_.matches ? presets_.matches(preset.record) : preset.record == current;
  };
  // Of several presets with the same values, the chosen one stays.
  auto shown = std::ranges::find(listed_, comboGetSelection(dialog_, combo_), &Listed::index);
  if (shown == listed_.end() || !matches(*shown)) shown = std::ranges::find_if(listed_, matches);
  comboSetSelection(dialog_, combo_, shown != listed_.end() ? shown->index : saveIndex());
}

void PresetList::choose(int index) {
  if (auto preset = std::ranges::find(listed_, index, &Listed::index); preset != listed_.end()) {
    // Copies, because applying may give this list other presets.
    const auto apply = presets_.apply;
    apply(RecordBytes(preset->record));
    return selectMatching();
  }
  const std::vector<Presets::Entry> all = commands();
  const int fromEnd = comboGetCount(dialog_, combo_) - index;
  if (fromEnd < int(all.size())) all[all.size() - 1 - std::size_t(fromEnd)].run();
  refill();
}
