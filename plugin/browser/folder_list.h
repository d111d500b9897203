#pragma once

#include <QTreeView>
#include <string>
#include <vector>

#include "browser/picture_drag.h"

class FolderRows;

/// The tree of the folders and pictures below one folder. It follows the disk by itself, and reads in a
/// task of the queue.
class CblFolderDropList : public QTreeView {
  Q_OBJECT

 public:
  CblFolderDropList();

  void setBaseFolderPath(const std::string& folder);
  void setDragKind(EblDragSourceKind kind) { dragKind_ = kind; }

  /// Makes it the only selected row, and scrolls to it.
  void selectPath(const std::string& path);
  /// Selects those of the files that lie in the base folder or in a folder that is unfolded, and no others.
  void selectPaths(const std::vector<std::string>& paths);
  /// The pictures of those folders, from top to bottom.
  std::vector<std::string> shownPictures() const;
  /// The selected pictures or, when there are none, the first selected folder.
  std::vector<std::string> selectedPaths() const;
  /// The row at a place of the viewport; empty when there is none.
  std::string pathAt(QPoint place) const;
  /// The next folder beside this one, else the one before it; empty when it is alone.
  std::string neighbourFolder(const std::string& folder) const;

 signals:
  /// The user has clicked on the row, or gone there with the keys.
  void folderChosen(const std::string& folder);
  void fileChosen(const std::string& path);
  /// A double click, or Enter.
  void folderEntered(const std::string& folder);
  void fileEntered(const std::string& path);

 protected:
  void startDrag(Qt::DropActions actions) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QModelIndexList shownPictureRows() const;
  void choose(const QModelIndex& row);
  void enter(const QModelIndex& row);

  FolderRows* rows_;
  EblDragSourceKind dragKind_ = EblDragSourceKind::files;
};
