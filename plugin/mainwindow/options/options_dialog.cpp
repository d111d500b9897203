#include "mainwindow/options/options_dialog.h"

#include <QApplication>
#include <tuple>

#include "mainwindow/options/missing_profiles.h"
#include "mainwindow/options/options_page.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

enum OptionsItem {
  resetOptions = 3,
  applyOptions = 4,
  generalPage = 341,
  automaticPage = 342,
  colorPage = 343,
  specialPage = 344,
  pages = 1265
};
constexpr int optionsTips = 345, optionsPosition = 3, colorTab = 2, lastTab = 3;
constexpr RecordType activeTabType = "OTNo";

auto scanningOptions(const PreferencesRecord& p) {
  return std::tie(p.Special_Lamp_Lighness_Main, p.Special_Lamp_Lighness_Red, p.Special_Lamp_Lighness_Green,
                  p.Special_Lamp_Lighness_Blue, p.Special_Fast_Prescan);
}

auto inputProfileOptions(const PreferencesRecord& p) {
  return std::tie(p.CMS_Input_to_Internal, p.CMS_Profile_Scan_R, p.Special_cmPolicies_askMissing,
                  p.Special_cmPolicies_askMismatch);
}

/// Over another dialog, such as the calibration, when that has asked for the options.
QWidget* ownerOf(MainWorkbench& workbench) {
  return QApplication::activeWindow() ? QApplication::activeWindow() : workbench.window();
}

}  // namespace

OptionsDialog::OptionsDialog(MainWorkbench& workbench, const DeviceDescription& device, OptionsLinks links)
    : CblDialog(ownerOf(workbench), stringText(Text::optionsTitle)),
      workbench_(workbench),
      options_(workbench, device, std::move(links)) {
  setContent(column({
      tabs(pages,
           {page(stringText(Text::generalOptionsTab), {generalOptionsPage(generalPage, options_)}),
            page(stringText(Text::automaticOptionsTab), {automaticOptionsPage(automaticPage, options_)}),
            page(stringText(Text::colorOptionsTab), {colorOptionsPage(colorPage, options_)}),
            page(stringText(Text::specialOptionsTab), {specialOptionsPage(specialPage, options_)})}),
      row({button(resetOptions, "Reset").enabledWhen(options_, [this](auto&) { return options_.canReset(); }),
           space(),
           button(applyOptions, "Übernehmen")
               .enabledWhen(options_, [this](auto&) { return options_.canApply(); }),
           button(cancelCommand, "Abbrechen"), defaultButton(okCommand, "OK")}),
  }));
  registerDialogToolTips(*this, optionsTips);

  std::int16_t tab = 0;
  workbench.appStore().readRecord(activeTabType, firstUserRecordId, tab);
  setItemNumber(*findItem(pages), tab >= 0 && tab <= lastTab ? tab : 0);
  const QRect place = workbench.dialogPlace();
  placeDialogAtSavedPosition(*this, optionsPosition,
                             QPoint(place.right() + 1 - sizeHint().width(), place.top()));
}

void OptionsDialog::onCommand(int id) {
  if (id == undoCommand) options_.undo();
  if (id == resetOptions) options_.reset();
  if (id == applyOptions && validateColorSettings()) options_.apply();
  if (id == okCommand && validateColorSettings()) {
    options_.apply();
    followChangedSources();
    end(okCommand);
  }
  if (id == cancelCommand || id == closeWindowCommand) {
    options_.reset();
    end(0);
  }
}

bool OptionsDialog::validateColorSettings() {
  const std::string missing =
      describeMissingProfiles(options_.value(), options_.device(), workbench_.picture().mode);
  if (missing.empty()) return true;
  setItemNumber(*findItem(pages), colorTab);
  showError(missing, this);
  return false;
}

/// The preview has followed all other options already.
void OptionsDialog::followChangedSources() {
  const PreferencesRecord &before = options_.atOpening(), &now = options_.value();
  const SourceImage& image = workbench_.session().image();
  if (inputProfileOptions(before) != inputProfileOptions(now) && !image.isCameraRaw) {
    if (const auto question = checkProfileAssignmentNeeded(now, image.path, image.embeddedProfile))
      options_.askForProfile(this, *question);
  }
  if (scanningOptions(before) != scanningOptions(now) &&
      askYesNo(Text::noteCaption, Text::askApplyChanges, this) == Answer::yes) {
    workbench_.commands().post(command::prescan);
  }
}

void OptionsDialog::end(int result) {
  const auto tab = std::int16_t(getItemNumber(*findItem(pages)));
  workbench_.appStore().writeRecord(activeTabType, firstUserRecordId, tab, "Active Option Tab Number");
  endDialog(result);
}
