#pragma once

#include <QObject>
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
  /// A new card is offered by itself while `owner` is visible and no copy or dialog is going on, unless the
  /// user has switched that off.
  CardOffers(QWidget* owner, AlbumShelf& shelf, TaggedRecordFile& appStore,
             CardWatch::ListVolumes listVolumes = mountedVolumes);

  void startCardImportFromMenu();

 private:
  void offer(const std::string& newCard);
  void runDialog(const std::string& newCard);

  QWidget* owner_;
  AlbumShelf& shelf_;
  TaggedRecordFile& appStore_;
  std::function<void()> showCards_;  ///< It is set while the dialog is open.
  QObject receiver_;
  CardWatch watch_;
};
