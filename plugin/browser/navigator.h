#pragma once

#include <QWidget>
#include <string>
#include <vector>

class CblFolderDropList;
class QComboBox;
class QListWidget;
class TaggedRecordFile;
struct NamedPath;

/// The navigator: the folders and pictures below a base folder as a tree, the way up to the root in a list
/// above it, and the user's favourites. Rows can be dragged out (`EblDragSourceKind::files`). Folders have no
/// '/' at their end. In a dialog: `control<CblFolderPathField>(id, &appStore)`.
class CblFolderPathField : public QWidget {
  Q_OBJECT

 public:
  /// The store keeps the favourites.
  explicit CblFolderPathField(TaggedRecordFile* appStore);

  /// The root of the tree.
  const std::string& getBaseFolderPath() const { return base_; }
  void setBaseFolderPath(const std::string& folder);
  /// The folder that the user has chosen. Setting it selects its row, and moves the base folder only when
  /// that row wouldn't be in the tree. No signal is sent.
  const std::string& getOverviewFolderPath() const { return overview_; }
  void setOverviewFolderPath(const std::string& folder);
  /// Makes the folder both of these, as if the user had done so.
  void showFolder(const std::string& folder);

  CblFolderDropList& list() const { return *list_; }
  struct DropTarget {
    std::string folder;  ///< It is empty outside the lists.
    QRect area;
  };
  /// Tells where files go that are dropped at this place of the widget.
  DropTarget dropTargetAt(QPoint place) const;

 signals:
  void overviewFolderChosen();
  /// The user has clicked on a picture's row.
  void fileChosen(const std::string& path);

 private:
  void chooseFolder(const std::string& folder);
  void fillHistoryCombo();
  void showFavourites(const std::vector<NamedPath>& favourites);
  void onHistorySelection(int index);
  void addFavourite(const std::string& folder);

  TaggedRecordFile& store_;
  std::string base_, overview_;
  QComboBox* history_;
  CblFolderDropList* list_;
  QListWidget* favourites_;
};
