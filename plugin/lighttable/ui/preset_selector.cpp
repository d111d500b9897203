#include "lighttable/ui/preset_selector.h"

#include "platform/string_table.h"
#include "settings/stores/presets.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"

LayoutPresetSelector::LayoutPresetSelector(TaggedRecordFile* appStore) : store_(*appStore) {
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  fillLayoutPresetList();
}

void LayoutPresetSelector::fillLayoutPresetList() {
  presets_ = listLayoutPresets(store_);
  clear();
  for (const LayoutPresetItem& preset : presets_) {
    QFont style = font();
    style.setItalic(!preset.recordId);
    addItem(QString::fromStdString(preset.name));
    item(count() - 1)->setFont(style);
  }
}

void LayoutPresetSelector::selectMatchingLayoutPreset(const LightTableLayout& current) {
  // Of two equal presets, the one that the user has chosen stays.
  if (currentRow() >= 0 && selected().layout && applyLayoutPreset(current, selected()) == current) return;
  setCurrentRow(int(findMatchingLayoutPreset(presets_, current)));
}

LightTableLayout LayoutPresetSelector::applySelectedLayoutPreset(const LightTableLayout& current) const {
  return applyLayoutPreset(current, selected());
}

void LayoutPresetSelector::addLayoutPreset(const LightTableLayout& current) {
  const auto mayReplace = [this](const std::string& name) {
    return !store_.findRecordByName(layoutPresetType, name) ||
           askYesNo(Text::warningCaption, Text::askReplaceRecord, window()) == Answer::yes;
  };
  const auto name = askForName(window(), proposeLayoutPresetName(store_), Text::workspacePrompt, mayReplace);
  if (!name) return;
  if (!savePreset(store_, layoutPresetType, *name, bytesOfRecord(current)))
    showError("Die Voreinstellung konnte nicht gespeichert werden.", window());
  fillLayoutPresetList();
}

void LayoutPresetSelector::deleteLayoutPreset() {
  const auto id = selected().recordId;
  if (!id || askYesNo(Text::warningCaption, Text::askDeleteWorkspace, window()) != Answer::yes) return;
  if (!store_.deleteRecord(layoutPresetType, *id))
    showError("Die Voreinstellung konnte nicht gelöscht werden.", window());
  fillLayoutPresetList();
}
