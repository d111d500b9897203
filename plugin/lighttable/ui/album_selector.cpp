#include "lighttable/ui/album_selector.h"

#include <algorithm>

#include "albums/album_shelf.h"
#include "browser/picture_drag.h"
#include "platform/text.h"
#include "widgets/controls/text_entry.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/alerts.h"

namespace {

/// The row's text can't hold a name that isn't UTF-8.
std::string albumOfRow(const QListWidgetItem* row) {
  return row ? row->data(Qt::UserRole).toByteArray().toStdString() : std::string();
}

}  // namespace

CblAlbumSelector::CblAlbumSelector(AlbumShelf* shelf) : shelf_(*shelf) {
  setDragDropMode(DragOnly);
  setIconSize({16, 16});
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

/// The rows are used again, since one of them may be in the middle of a double click.
void CblAlbumSelector::reloadList() {
  std::vector<std::string> names = shelf_.names(), shown;
  for (int place = 0; place < count(); ++place) shown.push_back(albumOfRow(item(place)));
  // One that was renamed stays where it is for now, since the next click may be under way.
  if (std::ranges::is_permutation(names, shown)) names = shown;
  while (count() > int(names.size())) delete takeItem(count() - 1);
  for (int place = 0; const std::string& name : names) {
    if (place == count()) addItem(new QListWidgetItem(artwork("pane-album"), {}));
    QListWidgetItem* row = item(place++);
    row->setText(QString::fromStdString(textFromBytes(name)));
    row->setData(Qt::UserRole, QByteArray::fromStdString(name));
    if (name == shelf_.current().name) setCurrentItem(row, QItemSelectionModel::ClearAndSelect);
  }
}

std::string CblAlbumSelector::selectedAlbum() const {
  return albumOfRow(currentItem());
}

std::string CblAlbumSelector::albumAt(QPoint place) const {
  return albumOfRow(itemAt(place));
}

void CblAlbumSelector::renameSelectedAlbum() {
  const std::string name = selectedAlbum();
  if (name.empty()) return;
  const QRect row = visualItemRect(currentItem());
  showTextEntry(*viewport(), row, textFromBytes(name), [this, name](const std::string& typed) {
    for (int place = 0; place < count(); ++place)
      if (albumOfRow(item(place)) == name)
        item(place)->setData(Qt::UserRole, QByteArray::fromStdString(typed));
    const Outcome outcome = shelf_.rename(name, typed);
    reloadList();
    if (outcome.hasFailed()) showError(outcome.reason, window());
    return true;
  });
}

void CblAlbumSelector::startDrag(Qt::DropActions) {
  if (!currentItem()) return;
  startPictureDrag(*this, dragOfPaths(EblDragSourceKind::album, {shelf_.folderOf(selectedAlbum())}),
                   viewport()->grab(visualItemRect(currentItem())), {-8, -8});
  reloadList();
}
