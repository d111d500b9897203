#include "browser/navigator.h"

#include <QComboBox>
#include <QListWidget>
#include <QStandardItemModel>
#include <QVBoxLayout>
#include <algorithm>

#include "browser/folder_list.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "settings/stores/record_store.h"
#include "settings/ui/record_lists.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/alerts.h"

namespace {

constexpr RecordType favouriteType{"LTFa"};
constexpr int mostFavouriteRows = 4;

/// An entry of the history holds a folder's path, or one of these commands.
enum class FavouriteCommand { none, addBase, addOverview, remove };
constexpr int folderRole = Qt::UserRole, commandRole = Qt::UserRole + 1;

std::string withoutEndingSlash(std::string folder) {
  while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  return folder;
}

std::string folderAbove(const std::string& folder) {
  const std::size_t slash = folder.rfind('/');
  return slash == 0 || slash == folder.npos ? "/" : folder.substr(0, slash);
}

QString shownFolderName(const std::string& folder) {
  return QString::fromStdString(folder == "/" ? folder : textFromBytes(getFileNamePart(folder)));
}

std::string shortenMiddle(const QString& name) {
  constexpr qsizetype mostBytes = 63;
  QString shortened = name;
  for (qsizetype half = mostBytes / 2; shortened.toUtf8().size() > mostBytes; --half)
    shortened = name.left(half) + "..." + name.right(half);
  return shortened.toStdString();
}

std::vector<NamedPath> readFavourites(const TaggedRecordFile& store) {
  std::vector<NamedPath> favourites;
  for (const std::int32_t id : store.recordIds(favouriteType)) {
    const auto data = store.readRecord(favouriteType, id);
    if (!data) continue;
    const std::string path(ByteReader(*data).characters(data->size())),
        name = store.getRecordName(favouriteType, id);
    if (path.starts_with('/')) favourites.push_back({name.empty() ? "???" : name, path.c_str()});
  }
  return favourites;
}

std::string folderOfEntry(const QVariant& data) {
  return data.toByteArray().toStdString();
}

}  // namespace

CblFolderPathField::CblFolderPathField(TaggedRecordFile* appStore)
    : store_(*appStore), history_(new QComboBox), list_(new CblFolderDropList), favourites_(new QListWidget) {
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->setSpacing(4);
  column->addWidget(history_);
  column->addWidget(list_, 1);
  column->addWidget(favourites_);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
  history_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  history_->setMaxVisibleItems(30);
  QFont italic = font();
  italic.setItalic(true);
  favourites_->setFont(italic);
  favourites_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  favourites_->hide();

  connect(history_, &QComboBox::activated, this, &CblFolderPathField::onHistorySelection);
  connect(list_, &CblFolderDropList::folderChosen, this, &CblFolderPathField::chooseFolder);
  connect(list_, &CblFolderDropList::folderEntered, this, &CblFolderPathField::showFolder);
  connect(list_, &CblFolderDropList::fileChosen, this, &CblFolderPathField::fileChosen);
  connect(favourites_, &QListWidget::itemClicked, this, [this](const QListWidgetItem* row) {
    list_->clearSelection();
    chooseFolder(folderOfEntry(row->data(folderRole)));
  });
  connect(favourites_, &QListWidget::itemDoubleClicked, this,
          [this](const QListWidgetItem* row) { showFolder(folderOfEntry(row->data(folderRole))); });
}

void CblFolderPathField::setBaseFolderPath(const std::string& folder) {
  if (std::exchange(base_, withoutEndingSlash(folder)) == withoutEndingSlash(folder)) return;
  list_->setBaseFolderPath(base_);
  fillHistoryCombo();
}

void CblFolderPathField::setOverviewFolderPath(const std::string& folder) {
  overview_ = withoutEndingSlash(folder);
  const bool isInTree = !base_.empty() && (overview_ == base_ || overview_.starts_with(joinPath(base_, "")));
  if (!isInTree) setBaseFolderPath(folderAbove(overview_));
  list_->selectPath(overview_);
  fillHistoryCombo();
}

void CblFolderPathField::showFolder(const std::string& folder) {
  if (isDirectory(folder)) setBaseFolderPath(folder);
  chooseFolder(withoutEndingSlash(folder));
}

void CblFolderPathField::chooseFolder(const std::string& folder) {
  overview_ = folder;
  fillHistoryCombo();
  emit overviewFolderChosen();
}

CblFolderPathField::DropTarget CblFolderPathField::dropTargetAt(QPoint place) const {
  const auto rowArea = [this](const QAbstractItemView& view, QPoint inView) {
    return (view.visualRect(view.indexAt(inView)) & view.viewport()->rect())
        .translated(view.viewport()->mapTo(this, QPoint()));
  };
  if (favourites_->isVisible() && favourites_->geometry().contains(place)) {
    const QPoint inView = favourites_->viewport()->mapFrom(this, place);
    const QListWidgetItem* row = favourites_->itemAt(inView);
    return {row ? folderOfEntry(row->data(folderRole)) : std::string(), rowArea(*favourites_, inView)};
  }
  if (!list_->geometry().contains(place)) return {};
  const QPoint inView = list_->viewport()->mapFrom(this, place);
  const std::string path = list_->pathAt(inView);
  if (path.empty()) return {base_, list_->geometry()};
  return {isDirectory(path) ? path : folderAbove(path), rowArea(*list_, inView)};
}

void CblFolderPathField::fillHistoryCombo() {
  const QIcon symbol = artwork("folder");
  const auto addCommand = [this](Text text, FavouriteCommand command, bool isEnabled) {
    history_->addItem(QString::fromStdString(stringText(text)));
    history_->setItemData(history_->count() - 1, int(command), commandRole);
    static_cast<QStandardItemModel*>(history_->model())->item(history_->count() - 1)->setEnabled(isEnabled);
  };
  history_->clear();
  for (std::string folder = base_;; folder = folderAbove(folder)) {
    history_->insertItem(0, symbol, shownFolderName(folder), QByteArray::fromStdString(folder));
    if (folder == "/") break;
  }
  history_->setCurrentIndex(history_->count() - 1);
  const std::vector<NamedPath> favourites = readFavourites(store_);
  history_->insertSeparator(history_->count());
  addCommand(Text::addNavigatorRootToFavorites, FavouriteCommand::addBase, true);
  addCommand(Text::addOverviewFolderToFavorites, FavouriteCommand::addOverview, overview_ != base_);
  addCommand(Text::deleteFavorites, FavouriteCommand::remove, !favourites.empty());
  if (!favourites.empty()) history_->insertSeparator(history_->count());
  for (const auto& [name, path] : favourites)
    history_->addItem(symbol, QString::fromStdString(name), QByteArray::fromStdString(path));
  history_->view()->setMinimumWidth(history_->view()->sizeHintForColumn(0));
  showFavourites(favourites);
}

/// The rows stay while they are right, since one of them may be in the middle of a double click.
void CblFolderPathField::showFavourites(const std::vector<NamedPath>& favourites) {
  while (favourites_->count() > int(favourites.size())) delete favourites_->takeItem(0);
  for (int place = 0; const auto& [name, path] : favourites) {
    if (place == favourites_->count()) favourites_->addItem(new QListWidgetItem(artwork("folder"), {}));
    QListWidgetItem* row = favourites_->item(place++);
    row->setText(QString::fromStdString(name));
    row->setToolTip(QString::fromStdString(textFromBytes(path)).toHtmlEscaped());
    row->setData(folderRole, QByteArray::fromStdString(path));
    row->setSelected(path == overview_);
  }
  favourites_->setVisible(!favourites.empty());
  if (favourites.empty()) return;
  favourites_->setFixedHeight(std::min(favourites_->count(), mostFavouriteRows) *
                                  favourites_->sizeHintForRow(0) +
                              2 * favourites_->frameWidth());
}

void CblFolderPathField::onHistorySelection(int index) {
  switch (FavouriteCommand(history_->itemData(index, commandRole).toInt())) {
    case FavouriteCommand::none:
      return showFolder(folderOfEntry(history_->itemData(index, folderRole)));
    case FavouriteCommand::addBase:
      addFavourite(base_);
      break;
    case FavouriteCommand::addOverview:
      addFavourite(overview_);
      break;
    case FavouriteCommand::remove:
      fillHistoryCombo();
      runDeleteRecordsDialog(window(), "Favoriten löschen", store_, {favouriteType});
      break;
  }
  fillHistoryCombo();
}

void CblFolderPathField::addFavourite(const std::string& folder) {
  if (std::ranges::count(readFavourites(store_), folder, &NamedPath::path) != 0) return;
  const auto id =
      store_.findFreeRecordId(favouriteType, firstUserRecordId, store_.nextRecordId(favouriteType) + 1);
  if (!id || !store_.writeRecord(favouriteType, *id, std::as_bytes(std::span(folder)),
                                 shortenMiddle(shownFolderName(folder))))
    showError("Der Favorit konnte nicht gespeichert werden.", window());
}
