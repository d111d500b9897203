/*
 * Runs the modal dialog in which the user picks the assistant's steps and two options. Its check
 * boxes are bound through an Edit to a copy of the preferences, which replaces the caller's after
 * OK.
 */
#include <QApplication>

#include "mainwindow/assistant/assistant_steps.h"
#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

enum SettingsItem { opensAtStart = 1287, showsHelpTexts = 1307 };
constexpr int settingsTips = 1550, settingsPosition = 23;

Node stepRow(Edit<CadrovelPreferences>& edit, const StepLook& look) {
  const auto isEnabled = [&look](const CadrovelPreferences& chosen) { return chosen.isEnabled(look.step); };
  const auto enable = [&look](CadrovelPreferences& chosen, bool isChecked) {
    // With two steps left, unticking beeps and changes nothing, so that nextStep still finds a
    // step to go to.
    if (!isChecked && chosen.enabledStepCount() <= fewestAssistantSteps) return QApplication::beep();
    // The step values begin at 1 and the array at 0: automatic, 4, is at index 3.
    chosen.enabled[std::size_t(look.step) - 1] = isChecked;
  };
  return row({picture(look.button, look.art),
              check(look.checkBox, stringText(look.name)).bound(edit, isEnabled, enable), space()});
}

std::optional<Hint> stepHint(int id) {
  for (const StepLook& look : stepLooks) {
    // The symbol and the check box of a row share one hint.
    if (id == look.button || id == look.checkBox) return Hint{stringText(look.helpText)};
  }
  return {};
}

}  // namespace

bool runAssistantSettings(QWidget* owner, CadrovelPreferences& preferences) {
  // A cancel discards this copy and leaves the caller's preferences untouched.
  CadrovelPreferences chosen = preferences;
  Edit edit(chosen);
  Nodes rows;
  for (const StepLook& look : stepLooks) rows.push_back(stepRow(edit, look));
  CblDialog dialog(
      owner, stringText(Text::assistantSettingsTitle),
      column({column(rows), separator(),
              check(showsHelpTexts, "Hilfstexte").bound(edit, &CadrovelPreferences::showsHelpTexts),
              check(opensAtStart, "Öffnen bei Start").bound(edit, &CadrovelPreferences::opensAtStart),
              row({space(), button(cancelCommand, "Abbrechen"), defaultButton(okCommand, "OK")})}));
  registerDialogToolTips(dialog, settingsTips, stepHint);
  dialog.adjustSize();
  // The point handed over is the owner's top right corner on the screen, so owner must not be
  // null.
  placeDialogAtSavedPosition(dialog, settingsPosition, owner->mapToGlobal(QPoint(owner->width(), 0)));
  if (dialog.runModal() != okCommand) return false;
  preferences = chosen;
  return true;
}
