#include "mainwindow/palette/scanner_choices.h"

#include "mainwindow/main_workbench.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/controls/combo_items.h"
#include "widgets/dialog_items.h"
#include "widgets/edit.h"
#include "workbench/preset_list.h"

namespace {

/// As the preferences hold it; saved frames have the ids of their records.
enum BatchFrame { standard = 1, current = 2, deleteSaved = 3, saveCurrent = 4, search = 5 };

constexpr int feederCount = 1206, mostSheets = 9999;

RecordType batchFrameType(bool isLandscape) {
  return isLandscape ? RecordType("LSSM") : RecordType("PSSM");
}

auto batchFrameField(bool isLandscape) {
  return isLandscape ? &PreferencesRecord::Special_Landscape_BatchID
                     : &PreferencesRecord::Special_Portrait_BatchID;
}

}  // namespace

void fillBatchFrames(const CblDialog& page, int combo, MainWorkbench& workbench, bool isLandscape) {
  comboClear(page, combo);
  comboAddString(page, combo, stringText(Text::batchFrameStandard), standard);
  comboAddString(page, combo, stringText(Text::batchFrameCurrent), current);
  if (workbench.commands().has(command::findFrames))
    comboAddString(page, combo, stringText(Text::batchFrameSearch), search);
  for (const ListedRecord& saved : listRecords(workbench.deviceStore(), batchFrameType(isLandscape))) {
    comboAddString(page, combo, saved.name, saved.id);
  }
  comboAddSeparator(page, combo);
  comboAddString(page, combo, stringText(Text::deleteSetsEntry), deleteSaved);
  comboAddString(page, combo, stringText(Text::saveSetEntry), saveCurrent);
  if (!comboSelectByData(page, combo, workbench.preferences().*batchFrameField(isLandscape))) {
    comboSetSelection(page, combo, 1);
  }
}

void chooseBatchFrame(CblDialog& page, int combo, MainWorkbench& workbench, bool isLandscape) {
  TaggedRecordFile& store = workbench.deviceStore();
  const Presets saved{.type = batchFrameType(isLandscape),
                      .current = [&] { return bytesOfRecord(workbench.frame().scanRect()); },
                      .apply = {},
                      .namePrompt = Text::frameSetPrompt};
  std::optional<int> chosen = comboGetItemData(page, combo, comboGetSelection(page, combo));
  if (chosen == deleteSaved) {
    deletePresets(&page, store, saved);
    chosen.reset();
  } else if (chosen == saveCurrent) {
    const std::int32_t id = store.nextRecordId(saved.type);
    saveCurrentAsPreset(&page, store, saved);
    chosen = store.readRecord(saved.type, id) ? std::optional(id) : std::nullopt;
  }
  if (chosen) {
    workbench.editPreferences(
        [&](PreferencesRecord& preferences) { preferences.*batchFrameField(isLandscape) = *chosen; });
  }
  fillBatchFrames(page, combo, workbench, isLandscape);
}

void runFeederCountDialog(MainWorkbench& workbench) {
  Edit<PreferencesRecord> edit(
      [&]() -> auto& { return workbench.preferences(); },
      [&](const PreferencesRecord& changed) { workbench.changePreferences(changed); });
  CblDialog dialog(
      workbench.window(), stringText(Text::feederTitle),
      column({row({label("Maximalanzahl ADF Scans:"),
                   number(feederCount, 0, mostSheets).bound(edit, &PreferencesRecord::Internal_MaxAdfScans)}),
              row({space(), defaultButton(okCommand, "OK")})}));
  focusAndSelectEditText(dialog, feederCount);
  dialog.runModal();
}
