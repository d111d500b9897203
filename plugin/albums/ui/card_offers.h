#pragma once

#include <QTimer>
#include <functional>
#include <string>
#include <vector>

#include "albums/cards.h"

class AlbumShelf;
class QWidget;
class TaggedRecordFile;

/// Brings the pictures of memory cards into an album or a folder. The copies run on the shelf's queue.
class CardOffers {
 public:
  /// A card that comes while `owner` is visible is offered by itself, unless the user has switched that off.
  /// The offer waits for the end of copies and dialogs.
  CardOffers(QWidget* owner, AlbumShelf& shelf, TaggedRecordFile& appStore,
             CardWatch::ListVolumes listVolumes = mountedVolumes);

  void startCardImportFromMenu();

 private:
  void offer();
  void runDialog(const std::string& newCard);

  QWidget* owner_;
  AlbumShelf& shelf_;
  TaggedRecordFile& appStore_;
  std::function<void()> showCards_;  ///< It is set while the dialog is open.
  std::string newCard_;              ///< It is still to be offered.
  QTimer offering_;
  CardWatch watch_;
};
