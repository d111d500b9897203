#pragma once

#include <QListWidget>
#include <string>

class AlbumShelf;

/// The list of the albums. A click chooses one, a double click renames it, and one can be dragged away.
class CblAlbumSelector : public QListWidget {
 public:
  explicit CblAlbumSelector(AlbumShelf* shelf);

  /// Shows the shelf's albums, with the current one selected.
  void reloadList();
  /// Both are empty when there is none. The place is one of the viewport.
  std::string selectedAlbum() const;
  std::string albumAt(QPoint place) const;
  void renameSelectedAlbum();

 protected:
  void startDrag(Qt::DropActions actions) override;

 private:
  AlbumShelf& shelf_;
};
