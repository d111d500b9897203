#include "albums/album_file.h"
#include "albums/album_shelf.h"
#include "lighttable/ui/light_table_window.h"
#include "lighttable/ui/overview_pane.h"
#include "platform/files/files.h"
#include "widgets/standard/alerts.h"

// Undo of a `LightTableWindow` knows one step. The shelf keeps what the user does to the album; the window
// keeps what takes back everything else. Taking a step back is done as the user would do it, and so becomes
// the next step.

void LightTableWindow::undo() {
  if (const auto takeBack = takeBack_) return takeBack();
  if (const Outcome outcome = shelf_.undo(); outcome.hasFailed()) showError(outcome.reason, this);
}

void LightTableWindow::noteStep(std::function<void()> takeBack) {
  takeBack_ = std::move(takeBack);
  isSplitting_ = false;
  store_.deleteRecordsInIdRange(undoCopyType);
  updateLightTableToolbars();
}

void LightTableWindow::changePanesAsStep(const std::function<void()>& change) {
  const LightTableLayout before = currentLayout();
  change();
  if (currentLayout() != before) noteStep([this, before] { restoreLayout(before); });
}

/// A folder or an album that is gone stays so.
void LightTableWindow::restoreLayout(const LightTableLayout& layout) {
  changePanesAsStep([&] {
    const std::string folder = layout.folder.data(), album = layout.albumName.data();
    layout_ = layout;
    if (folder != overview_->getFolder() && isDirectory(folder)) openFolder(folder);
    if (album != shelf_.current().name && isDirectory(shelf_.folderOf(album))) openAlbum(album);
    showLayout();
  });
}

void LightTableWindow::takeBackStoredStep() {
  const UndoCopyKind kind = findUndoCopies(store_);
  const LightTableLayout layout = restoreUndoLayout(store_, currentLayout());
  const Album former{shelf_.current().name, shelf_.current().folder,
                     readUndoEntries(store_, shelf_.current())};
  noteStep({});
  if (kind == UndoCopyKind::layout) return restoreLayout(layout);
  shelf_.editAsStep([&](Album& album) { AlbumStep{former, {}}.takeBack(album); });
  showAlbum();
}
