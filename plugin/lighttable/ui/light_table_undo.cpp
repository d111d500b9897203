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
  if (const Outcome outcome = shelf_.undo(); outcome.hasFailed())
    showAlert(Text::noteCaption, outcome.reason, this);
}

void LightTableWindow::noteStep(std::function<void()> takeBack) {
  takeBack_ = std::move(takeBack);
  isSplitting_ = false;
  news_.clear();
  showStatus();
  store_.deleteRecordsInIdRange(undoCopyType);
  updateLightTableToolbars();
}

void LightTableWindow::changePanesAsStep(const std::function<void()>& change) {
  const LightTableLayout before = currentLayout();
  change();
  const LightTableLayout after = currentLayout();
  if (after != before) noteStep([=, this] { takeBackPaneChange(before, after); });
}

/// A folder or an album that is gone stays so, and one that the program has opened since then stays open.
void LightTableWindow::takeBackPaneChange(const LightTableLayout& before, const LightTableLayout& after) {
  takeBack_ = {};
  changePanesAsStep([&] {
    const std::string folder = before.folder.data(), album = before.albumName.data();
    layout_ = before;
    if (before.folder != after.folder && isDirectory(folder)) openFolder(folder);
    if (before.albumName != after.albumName && isDirectory(shelf_.folderOf(album))) openAlbum(album);
    showLayout();
  });
}

void LightTableWindow::takeBackStoredStep() {
  const UndoCopyKind kind = findUndoCopies(store_);
  const LightTableLayout current = currentLayout(), layout = restoreUndoLayout(store_, current);
  const Album former{shelf_.current().name, shelf_.current().folder,
                     readUndoEntries(store_, shelf_.current())};
  noteStep({});
  if (kind == UndoCopyKind::layout) return takeBackPaneChange(layout, current);
  shelf_.editAsStep([&](Album& album) { AlbumStep{former, {}}.takeBack(album); });
  showAlbum();
}
