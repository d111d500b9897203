#pragma once

#include <optional>
#include <string>
#include <vector>

#include "albums/album_transfers.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"

class AlbumShelf;
class TaggedRecordFile;

/// What the card dialog keeps from one time to the next.
struct CardImportSettings {
  bool offersNewCards = true;
  bool renames = false, addsIptc = false, goesToAlbum = true;
  std::optional<std::string> nameTemplate = {};
  CblIptcBlock iptc = {};
  std::string folder = {};
  bool folderIsDisk = false;  ///< A disk was mounted there when it was last used.
};
CardImportSettings loadCardImportSettings(const TaggedRecordFile& appStore);
bool saveCardImportSettings(TaggedRecordFile& appStore, const CardImportSettings& settings);

/// Asks which card goes where. It stores its settings however it ends.
class CardImportDialog : public CblDialog {
 public:
  enum Item {
    messageText = 1447,
    closeButton = 1448,
    importButton = 1449,
    albumList = 1451,
    offersNewCards = 1452,
    newAlbum = 1453,
    sourceList = 1454,
    renaming = 1457,
    iptc = 1459,
    sourceGroup = 1460,
    changesGroup = 1461,
    targetGroup = 1462,
    toAlbum = 1463,
    toFolder = 1465,
    folderPath = 1466,
    browse = 1467,
    keptTexts = 1468,
  };

  /// `newCard` is empty when the user has asked for the dialog.
  CardImportDialog(QWidget* owner, AlbumShelf& shelf, TaggedRecordFile& appStore, const std::string& newCard);

  void showCards(const std::vector<std::string>& cards);
  CardImport order() const;

 private:
  Node content();
  void onCommand(int id) override;
  void showAlbums(const std::string& chosen);
  void editImportRenaming();
  void editImportIptc();
  void updateControls();

  AlbumShelf& shelf_;
  TaggedRecordFile& appStore_;
  bool isForNewCard_;
  std::string source_;
  std::vector<std::string> cards_, albums_;
  CardImportSettings settings_;
  Edit<CardImportSettings> edit_{settings_};
};
