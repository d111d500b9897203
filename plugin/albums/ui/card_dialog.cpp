#include "albums/ui/card_dialog.h"

#include <algorithm>

#include "albums/album_shelf.h"
#include "albums/cards.h"
#include "albums/ui/album_dialogs.h"
#include "captions/ui/iptc_editor.h"
#include "captions/ui/rename_dialog.h"
#include "platform/files/disks.h"
#include "platform/files/folders.h"
#include "platform/record_text.h"
#include "platform/text.h"
#include "settings/stores/record_store.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/hints.h"

namespace {

constexpr RecordType cardSettingsType = "LTAI";
enum CardRecord {
  offersNothing = 1,
  renameFlag = 10,
  renameBlock = 11,
  iptcFlag = 20,
  iptcBlock = 21,
  folderFlag = 30,
  folderText = 31,
  diskFlag = 32
};
constexpr int cardTips = 1609;

struct MoveRenameSettings {
  char nameTemplate[1024] = {};
  MoveRenameMode mode = MoveRenameMode::copy;
};
static_assert(sizeof(MoveRenameSettings) == 1028);

void fillWithPaths(const CblDialog& dialog, int id, const std::vector<std::string>& entries,
                   const std::string& chosen) {
  comboClear(dialog, id);
  for (const std::string& entry : entries) comboAddString(dialog, id, textFromBytes(entry));
  const auto found = std::ranges::find(entries, chosen);
  if (!entries.empty())
    comboSetSelection(dialog, id, found == entries.end() ? 1 : int(found - entries.begin()) + 1);
}

std::string chosenEntry(const CblDialog& dialog, int id, const std::vector<std::string>& entries) {
  const int chosen = comboGetSelection(dialog, id);
  return chosen > 0 ? entries.at(std::size_t(chosen - 1)) : std::string();
}

}  // namespace

CardImportSettings loadCardImportSettings(const TaggedRecordFile& appStore) {
  const auto has = [&](CardRecord id) { return appStore.getRecordSize(cardSettingsType, id).has_value(); };
  const auto read = [&](CardRecord id) {
    return appStore.readRecord(cardSettingsType, id).value_or(std::vector<std::byte>());
  };
  CardImportSettings settings{.offersNewCards = !has(offersNothing),
                              .goesToAlbum = !has(folderFlag),
                              .iptc = CblIptcBlock(read(iptcBlock))};
  if (MoveRenameSettings stored; appStore.readRecord(cardSettingsType, renameBlock, stored))
    settings.nameTemplate = textFromField(stored.nameTemplate);
  settings.renames = has(renameFlag) && settings.nameTemplate;
  settings.addsIptc = has(iptcFlag) && !settings.iptc.isEmpty();
  const std::vector<std::byte> folder = read(folderText);
  for (const std::byte character : std::span(folder.begin(), std::ranges::find(folder, std::byte{0})))
    settings.folder += char(character);
  settings.folderIsDisk = has(diskFlag);
  return settings;
}

bool saveCardImportSettings(TaggedRecordFile& appStore, const CardImportSettings& settings) {
  TaggedRecordFile::Changes changes(appStore);
  appStore.deleteRecordsInIdRange(cardSettingsType);
  const auto write = [&](CardRecord id, const auto& record) {
    appStore.writeRecord(cardSettingsType, id, record, "");
  };
  if (!settings.offersNewCards) write(offersNothing, std::uint8_t{0});
  if (settings.renames) write(renameFlag, std::uint8_t{1});
  if (settings.addsIptc) write(iptcFlag, std::uint8_t{1});
  if (!settings.goesToAlbum) write(folderFlag, std::uint8_t{1});
  if (settings.folderIsDisk) write(diskFlag, std::uint8_t{1});
  if (MoveRenameSettings stored;
      settings.nameTemplate && wholeTextToField(*settings.nameTemplate, stored.nameTemplate))
    write(renameBlock, stored);
  if (!settings.iptc.isEmpty()) write(iptcBlock, settings.iptc.serialise());
  write(folderText, std::as_bytes(std::span(settings.folder.c_str(), settings.folder.size() + 1)));
  return changes.save();
}

CardImportDialog::CardImportDialog(QWidget* owner, AlbumShelf& shelf, TaggedRecordFile& appStore,
                                   const std::string& newCard)
    : CblDialog(owner, stringText(Text::unloadMediaTitle)),
      shelf_(shelf),
      appStore_(appStore),
      isForNewCard_(!newCard.empty()),
      source_(newCard),
      settings_(loadCardImportSettings(appStore)) {
  setContent(content());
  registerDialogToolTips(*this, cardTips);
  showAlbums(shelf.current().name);
  updateControls();
  if (isForNewCard_) ignoreKeysUntilPause();
}

Node CardImportDialog::content() {
  using Settings = CardImportSettings;
  const auto text = [](Text which) { return stringText(which); };
  const auto goesToFolder = [](const Settings& settings) { return !settings.goesToAlbum; };
  return column(
      {message(messageText, text(Text::askImportNewMedium)),
       group(sourceGroup, text(Text::unloadSource),
             {row({label(text(Text::unloadPath)), combo(sourceList)})}),
       group(changesGroup, text(Text::unloadTransformation),
             {row({label(text(Text::unloadRenaming)),
                   combo(renaming, {text(Text::unloadNoRenaming), text(Text::unloadRenamesFiles)})
                       .bound(edit_, &Settings::renames)}),
              row({label(text(Text::unloadIptc)),
                   combo(iptc, {text(Text::unloadNoIptc), text(Text::unloadInsertsIptc)})
                       .bound(edit_, &Settings::addsIptc)}),
              paragraph(keptTexts)}),
       group(targetGroup, text(Text::unloadTarget),
             {row({radio(toAlbum, text(Text::unloadAlbums)).chooses(edit_, &Settings::goesToAlbum, true),
                   combo(albumList).enabledWhen(edit_, &Settings::goesToAlbum),
                   button(newAlbum, text(Text::newAlbum))}),
              row({radio(toFolder, text(Text::unloadPath)).chooses(edit_, &Settings::goesToAlbum, false),
                   control<CblPathLabel>(folderPath)
                       .showing(edit_, &Settings::folder)
                       .enabledWhen(edit_, goesToFolder),
                   button(browse, "...").enabledWhen(edit_, goesToFolder)})}),
       check(offersNewCards, text(Text::unloadShowsOnNewMedia)).bound(edit_, &Settings::offersNewCards),
       row({space(), button(closeButton, text(Text::unloadClose)),
            defaultButton(importButton, text(Text::unloadImport))})});
}

void CardImportDialog::showCards(const std::vector<std::string>& cards) {
  cards_ = cards;
  fillWithPaths(*this, sourceList, cards_, source_);
  source_ = chosenEntry(*this, sourceList, cards_);
  updateControls();
}

void CardImportDialog::showAlbums(const std::string& chosen) {
  albums_ = shelf_.names();
  fillWithPaths(*this, albumList, albums_, chosen);
}

CardImport CardImportDialog::order() const {
  return {.source = source_,
          .folder = settings_.goesToAlbum ? shelf_.folderOf(chosenEntry(*this, albumList, albums_))
                                          : settings_.folder,
          .nameTemplate = settings_.renames ? settings_.nameTemplate.value_or("") : "",
          .addedIptc = settings_.addsIptc ? settings_.iptc : CblIptcBlock(),
          .needsDisk = !settings_.goesToAlbum && settings_.folderIsDisk};
}

void CardImportDialog::updateControls() {
  edit_.showAll();
  const bool hasCards = !cards_.empty();
  const std::string kept = describeKeptTexts(readNameSettings(order().nameTemplate).word, order().addedIptc);
  setDlgItemText(*this, keptTexts, kept);
  showDlgItem(*this, keptTexts, !kept.empty());
  setDlgItemText(*this, messageText,
                 stringText(!hasCards       ? Text::noMediumFound
                            : isForNewCard_ ? Text::askImportNewMedium
                                            : Text::unloadChooseMedium));
  for (const Item id : {sourceGroup, changesGroup, targetGroup}) enableDlgItem(*this, id, hasCards);
  enableDlgItem(*this, importButton, hasCards && !order().folder.empty());
}

void CardImportDialog::onCommand(int id) {
  switch (id) {
    case importButton:
    case closeButton:
    case cancelCommand:
    case closeWindowCommand:
      settings_.folderIsDisk |= !settings_.goesToAlbum && isTopOfDisk(settings_.folder);
      saveCardImportSettings(appStore_, settings_);
      return endDialog(id == importButton ? okCommand : 0);
    case sourceList:
      source_ = chosenEntry(*this, sourceList, cards_);
      break;
    case renaming:
      if (settings_.renames) editImportRenaming();
      break;
    case iptc:
      if (settings_.addsIptc) editImportIptc();
      break;
    case newAlbum:
      if (const auto name = createNewAlbum(this, shelf_)) {
        showAlbums(*name);
        settings_.goesToAlbum = true;
      }
      break;
    case browse:
      settings_.folder = browseForFolder(this, stringText(Text::chooseFolder),
                                         settings_.folder.empty() ? getSpecialFolder() : settings_.folder)
                             .value_or(settings_.folder);
      settings_.folderIsDisk = false;
      break;
    default:
      break;
  }
  updateControls();
}

void CardImportDialog::editImportRenaming() {
  const MoveRenameJob job{
      .paths = runWithProgress(this, {.message = "Medium lesen...", .canCancel = false, .compact = true},
                               [source = source_](Progress&) { return listImageFiles(source); }),
      .nameTemplate = settings_.nameTemplate.value_or(""),
      .mode = MoveRenameMode::copy,
      .folder = order().folder};
  CblRenameFilesDialog dialog(this, CblRenameFilesDialog::Kind::namesOnly, job, {}, appStore_);
  if (dialog.runModal() == okCommand) settings_.nameTemplate = dialog.job().nameTemplate;
  settings_.renames = settings_.nameTemplate.has_value();
}

void CardImportDialog::editImportIptc() {
  runIptcEditor(this, settings_.iptc, appStore_);
  settings_.addsIptc = !settings_.iptc.isEmpty();
}
