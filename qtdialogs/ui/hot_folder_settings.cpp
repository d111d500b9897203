#include "qtdialogs/ui/hot_folder_settings.h"

#include <QLabel>
#include <QTabWidget>
#include <algorithm>
#include <filesystem>

#include "platform/string_table.h"
#include "widgets/controls/path_label.h"
#include "widgets/literal_text.h"
#include "widgets/look/look.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"
#include "widgets/windows/hints.h"

namespace {

Node tinted(const Node& text, QColor color) {
  return text.with([color](QWidget& control) {
    QPalette colors = control.palette();
    colors.setColor(QPalette::WindowText, color);
    control.setPalette(colors);
  });
}

Node quietLabel(const std::string& text = {}) {
  return tinted(label(text), quietTextColor);
}

/// The current settings come first, and the sets follow by their ids.
std::vector<HotFolderChoiceEntry> inOrderOfPopup(std::vector<HotFolderChoiceEntry> choices) {
  if (std::ranges::count(choices, 0, &HotFolderChoiceEntry::id) == 0) choices.emplace_back();
  std::ranges::stable_sort(choices, {},
                           [](const auto& choice) { return std::pair(choice.id != 0, choice.id); });
  choices.front().name = stringText(Text::hotFolderCurrentSet);
  return choices;
}

/// The current frame was drawn on another picture.
bool hasFrameToCropTo(const HotFolderRecord& record) {
  return record.settingsId != 0;
}

bool hasFormatOptions(const HotFolderRecord& record) {
  return record.fileFormat == hot_folder_format::jpeg || record.fileFormat == hot_folder_format::jpeg2000;
}

std::string fateOfFailedFiles(const HotFolderRecord& record) {
  return record.archiveFolder.empty() ? stringText(Text::hotFolderErrorsStay)
                                      : stringText(Text::hotFolderErrorsToArchive);
}

}  // namespace

HotFolderSettings::HotFolderSettings(const HotFolderBlock& block, Edit<HotFolderRecord>& record,
                                     std::function<void()> askForFormatOptions)
    : CblDialog(nullptr, ""),
      block_(block),
      record_(record),
      askForFormatOptions_(std::move(askForFormatOptions)) {
  setContent(tabs(tab, {page("", {inputGroup(), outputGroup()})}));
  record_.watch(*this, [this](const HotFolderRecord& shown) {
    item<QTabWidget>(*this, tab)->setTabText(0, literalText(shown.name));
  });
  registerDialogToolTips(*this, hotFolderTips);
}

Node HotFolderSettings::inputGroup() {
  const auto sizeChoice = [this](Item id, const std::string& text, std::int32_t mode) {
    return radio(id, text).chooses(record_, &HotFolderRecord::sizeMode, mode);
  };
  return group(
      stringText(Text::hotFolderInputGroup),
      {folderRow(stringText(Text::hotFolderInput), inputFolder, &HotFolderRecord::inputFolder,
                 quietLabel(stringText(Text::hotFolderNotChosen))),
       choiceRows(stringText(Text::hotFolderSettingsSet), settingsSet, block_.settingsChoices,
                  &HotFolderRecord::settingsId),
       row({label(""),
            check(imageAutomatic, stringText(Text::hotFolderAutomatic))
                .bound(record_, &HotFolderRecord::applyImageAutomatic),
            space()}),
       row({label(""),
            check(cropToFrame, stringText(Text::hotFolderCrop))
                .bound(record_, &HotFolderRecord::cropToFrame)
                .enabledWhen(record_, hasFrameToCropTo),
            space()}),
       row({label(stringText(Text::hotFolderSize)),
            sizeChoice(sizeUnchanged, stringText(Text::hotFolderSizeUnchanged), hot_folder_size::unchanged),
            space()}),
       row({label(""),
            sizeChoice(sizeByResolution, stringText(Text::hotFolderSizeByResolution),
                       hot_folder_size::byResolution),
            space()}),
       row({label(""),
            sizeChoice(sizeByScale, stringText(Text::hotFolderSizeByScale), hot_folder_size::byScale),
            space()}),
       choiceRows(stringText(Text::hotFolderOptionSet), optionSet, block_.optionChoices,
                  &HotFolderRecord::optionsId)});
}

Node HotFolderSettings::outputGroup() {
  using namespace hot_folder_format;
  return group(
      stringText(Text::libraryOutputGroup),
      {folderRow(stringText(Text::hotFolderOutput), outputFolder, &HotFolderRecord::outputFolder,
                 quietLabel(stringText(Text::hotFolderNotChosen))),
       row({label(stringText(Text::hotFolderFormat)),
            combo(fileFormat, {"TIFF", "JPEG", "JPEG2000"})
                .chooses(record_, &HotFolderRecord::fileFormat, {tiff, jpeg, jpeg2000}),
            button(formatOptions, stringText(Text::hotFolderFormatOptions))
                .enabledWhen(record_, hasFormatOptions)}),
       row({label(""),
            check(preferOriginal, stringText(Text::hotFolderPreferOriginal))
                .bound(record_, &HotFolderRecord::preferOriginal),
            space()}),
       folderRow(stringText(Text::hotFolderArchive), archiveFolder, &HotFolderRecord::archiveFolder,
                 tinted(label(noArchiveWarning, stringText(Text::hotFolderNoArchive)), attentionColor)),
       folderRow(stringText(Text::hotFolderErrors), errorFolder, &HotFolderRecord::errorFolder,
                 quietLabel().showing(record_, fateOfFailedFiles))});
}

Node HotFolderSettings::folderRow(const std::string& name, Item id, Folder folder, const Node& whileEmpty) {
  constexpr int pathWidth = 250, buttonWidth = 32;
  const auto isEmpty = [folder](const HotFolderRecord& record) { return (record.*folder).empty(); };
  const Node path = control<CblPathLabel>(0).showing(record_, folder);
  return row({label(name), path.shownWhen(record_, std::not_fn(isEmpty)).atLeast(pathWidth).stretched(),
              whileEmpty.shownWhen(record_, isEmpty).stretched(),
              button(id, "...").with([](QWidget& control) { control.setFixedWidth(buttonWidth); })});
}

/// A set that is gone shows as no entry at all, so that nobody takes it for the current settings.
Node HotFolderSettings::choiceRows(const std::string& name, Item id,
                                   std::vector<HotFolderChoiceEntry> choices,
                                   std::int32_t HotFolderRecord::*field) {
  choices = inOrderOfPopup(std::move(choices));
  std::vector<std::string> names;
  for (const HotFolderChoiceEntry& choice : choices) names.push_back(choice.name);
  const auto entryOf = [=](const HotFolderRecord& record) {
    const auto found = std::ranges::find(choices, record.*field, &HotFolderChoiceEntry::id);
    return found == choices.end() ? -1 : int(found - choices.begin());
  };
  const auto choose = [=](HotFolderRecord& record, int entry) {
    if (entry >= 0) record.*field = choices[entry].id;
  };
  const auto descriptionOf = [=](const HotFolderRecord& record) {
    const int entry = entryOf(record);
    return entry < 0 ? stringText(Text::hotFolderSetIsGone) : choices[entry].description;
  };
  return column({row({label(name), combo(id, names).bound(record_, entryOf, choose)}),
                 row({label(""), quietLabel().showing(record_, descriptionOf), space()})});
}

void HotFolderSettings::onCommand(int id) {
  if (id == inputFolder) chooseFolder(&HotFolderRecord::inputFolder, stringText(Text::hotFolderChooseInput));
  if (id == outputFolder)
    chooseFolder(&HotFolderRecord::outputFolder, stringText(Text::hotFolderChooseOutput));
  if (id == archiveFolder)
    chooseFolder(&HotFolderRecord::archiveFolder, stringText(Text::hotFolderChooseArchive));
  if (id == errorFolder) chooseFolder(&HotFolderRecord::errorFolder, stringText(Text::hotFolderChooseErrors));
  if (id == formatOptions) askForFormatOptions_();
}

void HotFolderSettings::chooseFolder(Folder folder, const std::string& caption) {
  const std::optional<std::string> chosen = browseForFolder(window(), caption, record_.value().*folder);
  if (!chosen || (folder == &HotFolderRecord::inputFolder && refusesInputFolder(*chosen))) return;
  record_.change([&](HotFolderRecord& record) { record.*folder = *chosen; });
}

bool HotFolderSettings::refusesInputFolder(const std::string& folder) {
  for (const HotFolderRecord& other : block_.records) {
    std::error_code error;
    if (&other == &record_.value() || !std::filesystem::equivalent(other.inputFolder, folder, error))
      continue;
    showError(fillText(Text::hotFolderInputTaken, {other.name}), window());
    return true;
  }
  return false;
}
