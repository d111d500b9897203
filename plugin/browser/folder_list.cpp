#include "browser/folder_list.h"

#include <QAbstractFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QKeyEvent>
#include <QSortFilterProxyModel>

#include "thumbnails/folder_listing.h"
#include "widgets/input/held_keys.h"
#include "widgets/look/artwork.h"

namespace {

/// Qt's own provider looks into every file to name its type.
class UnaskedFileTypes : public QAbstractFileIconProvider {
 public:
  QIcon icon(IconType) const override { return {}; }
  QIcon icon(const QFileInfo&) const override { return {}; }
  /// The model overlooks a new file whose type has no name.
  QString type(const QFileInfo&) const override { return "-"; }
};

}  // namespace

/// The file system without the files that are no pictures.
class FolderRows : public QSortFilterProxyModel {
 public:
  explicit FolderRows(QObject* owner) : QSortFilterProxyModel(owner) {
    files_.setIconProvider(&types_);
    files_.setFilter(QDir::AllDirs | QDir::Files | QDir::NoDotAndDotDot);
    setSourceModel(&files_);
  }
  ~FolderRows() override { setSourceModel(nullptr); }

  QModelIndex setRoot(const std::string& folder) {
    return mapFromSource(files_.setRootPath(QString::fromStdString(folder)));
  }
  QModelIndex rowOf(const std::string& path) const {
    return mapFromSource(files_.index(QString::fromStdString(path)));
  }
  std::string pathOf(const QModelIndex& row) const { return files_.filePath(mapToSource(row)).toStdString(); }
  bool isFolder(const QModelIndex& row) const { return files_.isDir(mapToSource(row)); }

  QVariant data(const QModelIndex& row, int role) const override {
    if (role == Qt::DecorationRole) return isFolder(row) ? folderSymbol_ : pictureSymbol_;
    if (role == Qt::DisplayRole && pictureName && !isFolder(row))
      return QString::fromStdString(pictureName(pathOf(row)));
    if (role == Qt::FontRole && files_.fileInfo(mapToSource(row)).isSymLink()) {
      QFont italic;
      italic.setItalic(true);
      return italic;
    }
    return QSortFilterProxyModel::data(row, role == Qt::ToolTipRole ? Qt::DisplayRole : role);
  }

  std::function<std::string(const std::string& path)> pictureName;

 protected:
  bool filterAcceptsColumn(int column, const QModelIndex&) const override { return column == 0; }
  bool filterAcceptsRow(int row, const QModelIndex& parent) const override {
    const QModelIndex entry = files_.index(row, 0, parent);
    return files_.isDir(entry) || hasListedExtension(files_.fileName(entry).toStdString());
  }

 private:
  const QIcon folderSymbol_ = artwork("folder"), pictureSymbol_ = artwork("file");
  UnaskedFileTypes types_;
  QFileSystemModel files_;
};

CblFolderDropList::CblFolderDropList() : rows_(new FolderRows(this)) {
  setModel(rows_);
  setHeaderHidden(true);
  setUniformRowHeights(true);
  setIndentation(14);
  setIconSize({16, 16});
  setTextElideMode(Qt::ElideMiddle);
  setSelectionMode(ExtendedSelection);
  setDragDropMode(DragOnly);
  setEditTriggers(NoEditTriggers);
  setExpandsOnDoubleClick(false);
  connect(this, &QTreeView::clicked, this, &CblFolderDropList::choose);
  connect(this, &QTreeView::doubleClicked, this, &CblFolderDropList::enter);
}

void CblFolderDropList::setBaseFolderPath(const std::string& folder) {
  clearSelection();
  setRootIndex(rows_->setRoot(folder));
  scrollToTop();
}

void CblFolderDropList::setPictureNames(std::function<std::string(const std::string& path)> name) {
  rows_->pictureName = std::move(name);
  viewport()->update();
}

void CblFolderDropList::selectPath(const std::string& path) {
  const QModelIndex row = rows_->rowOf(path);
  if (!row.isValid() || row == rootIndex()) return clearSelection();
  selectionModel()->setCurrentIndex(row, QItemSelectionModel::ClearAndSelect);
  scrollTo(row);
}

QModelIndexList CblFolderDropList::shownPictureRows() const {
  QModelIndexList pictures;
  for (QModelIndex row = rows_->index(0, 0, rootIndex()); row.isValid(); row = indexBelow(row)) {
    if (!rows_->isFolder(row)) pictures.push_back(row);
  }
  return pictures;
}

void CblFolderDropList::selectPaths(const std::vector<std::string>& paths) {
  QItemSelection selection;
  for (const QModelIndex& row : paths.empty() ? QModelIndexList() : shownPictureRows()) {
    if (std::ranges::count(paths, rows_->pathOf(row)) > 0) selection.select(row, row);
  }
  selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

std::vector<std::string> CblFolderDropList::shownPictures() const {
  std::vector<std::string> paths;
  for (const QModelIndex& row : shownPictureRows()) paths.push_back(rows_->pathOf(row));
  return paths;
}

std::vector<std::string> CblFolderDropList::selectedPaths() const {
  QModelIndexList selected = selectedIndexes();
  std::ranges::sort(selected, {}, [this](const QModelIndex& row) { return visualRect(row).top(); });
  std::vector<std::string> paths;
  for (const QModelIndex& row : selected) {
    if (!rows_->isFolder(row)) paths.push_back(rows_->pathOf(row));
  }
  if (paths.empty() && !selected.isEmpty()) paths.push_back(rows_->pathOf(selected.front()));
  return paths;
}

std::string CblFolderDropList::pathAt(QPoint place) const {
  const QModelIndex row = indexAt(place);
  return row.isValid() ? rows_->pathOf(row) : std::string();
}

std::string CblFolderDropList::neighbourFolder(const std::string& folder) const {
  const QModelIndex row = rows_->rowOf(folder);
  for (const int step : {1, -1}) {
    const QModelIndex other = row.siblingAtRow(row.row() + step);
    if (other.isValid() && rows_->isFolder(other)) return rows_->pathOf(other);
  }
  return {};
}

void CblFolderDropList::choose(const QModelIndex& row) {
  if (!row.isValid()) return;
  if (rows_->isFolder(row)) {
    emit folderChosen(rows_->pathOf(row));
  } else if (!isShiftHeld() && !isControlHeld()) {
    emit fileChosen(rows_->pathOf(row));
  }
}

void CblFolderDropList::enter(const QModelIndex& row) {
  if (!row.isValid()) return;
  if (rows_->isFolder(row)) {
    emit folderEntered(rows_->pathOf(row));
  } else {
    emit fileEntered(rows_->pathOf(row));
  }
}

void CblFolderDropList::startDrag(Qt::DropActions) {
  const QRect row = visualRect(currentIndex());
  startPictureDrag(*this, dragOfPaths(dragKind_, selectedPaths()), viewport()->grab(row), {-8, -8});
}

void CblFolderDropList::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return enter(currentIndex());
  const QPersistentModelIndex before = currentIndex();
  QTreeView::keyPressEvent(event);
  if (before != currentIndex()) choose(currentIndex());
}
