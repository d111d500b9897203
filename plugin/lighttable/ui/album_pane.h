#pragma once

#include <QTimer>
#include <unordered_set>

#include "albums/album_shelf.h"
#include "browser/thumbnail_grid.h"
#include "browser/written_files.h"

/// Shows the shelf's current album, whose pictures lie where the user has put them. What the user changes
/// here goes into the album at once.
class CblAlbumPane : public CblThumbnailGrid {
 public:
  CblAlbumPane(const PictureSupply* supply, AlbumShelf* shelf);

  /// The album has changed, or another one is current.
  void showAlbum();
  /// The user has turned to other pictures, so those that are still coming don't join his selection.
  void deselectWaiting();
  /// Finds out on a worker which files have changed, and which the cache holds.
  void lookAtFiles();
  /// In mark mode a click marks a picture in place of selecting it.
  void setMarkMode(bool isOn) { isMarking_ = isOn; }
  bool isMarkMode() const { return isMarking_; }
  /// Without a value the files' own orientation counts again.
  void storeOrientations(const ListedPictures& pictures);

  /// The pictures move apart or together, so that the arrangement stays.
  void changeSizeClass(int step);
  void sortAndArrange(SortMode mode);
  void snapAllToGrid();

  /// The pictures of a drag as they are to lie when it ends at this place of the viewport. They move apart
  /// where their cells were smaller.
  std::vector<PictureForAlbum> picturesDroppedAt(const PictureDrag& drag, QPoint place,
                                                 const CellShape& draggedCells) const;
  void placeItems(const std::vector<PictureForAlbum>& moved);
  /// Scrolls by how near a place of the viewport is to an edge; false when it is near none.
  bool autoScrollDuringDrag(QPoint place, bool scrolls);

 protected:
  bool isOrdered() const override { return false; }
  void showEvent(QShowEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

 private:
  struct FileStates {
    FileFacts files;
    std::unordered_set<std::string> cached;
    bool operator==(const FileStates&) const = default;
  };

  std::string justSavedPicture(const GridElements& shown) const;
  void scrollToSavedPicture();
  void followFolder();
  void edit(const std::function<void(Album&)>& change);
  void editAsStep(const std::function<void(Album&)>& change);
  void storeSelection();
  /// The answer is false where no name or caption stands.
  bool editTextAt(QPoint place);
  void editName(const std::string& path, const QRect& place);
  void editCaption(const std::string& path, const QRect& place);

  const PictureSupply& supply_;
  AlbumShelf& shelf_;
  std::string shownFolder_;
  std::string savedPicture_;  ///< that hasn't been seen yet
  FileStates states_;
  bool isMarking_ = false;
  WrittenFiles written_{[this] { followFolder(); }};
  QTimer following_;
  TaskGroup looking_{{.atOnce = 1}};
};
