#include "albums/ui/card_offers.h"

#include <QPointer>
#include <QTimer>

#include "albums/album_shelf.h"
#include "albums/ui/card_dialog.h"
#include "captions/ui/caption_commands.h"
#include "widgets/input/modal_scope.h"

CardOffers::CardOffers(QWidget* owner, AlbumShelf& shelf, TaggedRecordFile& appStore,
                       CardWatch::ListVolumes listVolumes)
    : owner_(owner), shelf_(shelf), appStore_(appStore), watch_(std::move(listVolumes)) {
  watch_.onChanged = [this](const std::vector<std::string>& newCards) {
    if (showCards_) return showCards_();
    // The dialog runs outside the watch's own call, so that the watch goes on meanwhile.
    if (!newCards.empty())
      QTimer::singleShot(0, &receiver_, [this, card = newCards.front()] { offer(card); });
  };
}

void CardOffers::offer(const std::string& newCard) {
  if (owner_->isVisible() && takesInput(*owner_) && !shelf_.copies().isBusy() &&
      loadCardImportSettings(appStore_).offersNewCards)
    runDialog(newCard);
}

void CardOffers::startCardImportFromMenu() {
  watch_.lookAgain();
  runDialog({});
}

void CardOffers::runDialog(const std::string& newCard) {
  if (showCards_) return;
  CardImportDialog dialog(owner_, shelf_, appStore_, newCard);
  showCards_ = [&] { dialog.showCards(watch_.cards()); };
  showCards_();
  const bool imports = dialog.runModal() == okCommand;
  showCards_ = {};
  if (!imports) return;
  const CardImport order = dialog.order();
  // The pictures are seen where they arrive.
  if (const std::string album = shelf_.nameOfFolder(order.folder); !album.empty()) shelf_.open(album);
  shelf_.edit(&Album::clearSelection);
  const auto tell = [owner = QPointer(owner_)] {
    if (owner) QTimer::singleShot(0, owner, [owner] { showRenameNoticeOnce(owner); });
  };
  shelf_.copies().start(cardImportRun(order, tell));
}
