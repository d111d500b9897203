#include "batch/ui/entry_list.h"

#include <QAbstractListModel>
#include <QDropEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <algorithm>

#include "batch/ui/job_texts.h"
#include "batch/ui/open_job.h"
#include "mainwindow/frames/change_flags.h"
#include "session/session.h"
#include "widgets/input/drops.h"
#include "widgets/look/artwork.h"
#include "widgets/look/look.h"

namespace {

constexpr int entryLineHeight = 66, entryMargin = 8, entrySignSide = 16;

struct EntrySign {
  const char* art;
  const char* meaning;
};

std::vector<EntrySign> signsOf(const JobEntry& entry, const PreferencesRecord& preferences) {
  FrameSettings frame = entry.frame, plain;
  setDefaultFrameSettings(plain, preferences, {}, false);
  updateFrameChangeFlags(frame, plain);
  std::vector<EntrySign> signs;
  if (entry.findFramesFirst)
    signs.push_back({"find-frames", "Bildrahmen suchen"});
  else if (entry.imageAutomaticFirst)
    signs.push_back({"image-automatic", "Automatik vor dem Scan"});
  else if (frame.curveChangedFlag)
    signs.push_back({"gradation", "Gradationskurven"});
  if (frame.colorChangedFlag) signs.push_back({"selective-colour", "Farbkorrektur"});
  if (!isColorFrame(frame)) return signs;
  if (!entry.isOutputRgb())
    signs.push_back({"output-cmyk", "CMYK"});
  else if (entry.colors.outputColor == OutputColor::lab)
    signs.push_back({"output-lab", "Lab"});
  else
    signs.push_back({"output-rgb", "RGB"});
  return signs;
}

/// The lines of a job. It keeps their count, so that the view hears of appended ones and keeps its selection.
class EntryModel : public QAbstractListModel {
 public:
  EntryModel(const OpenJob& job, QObject* parent)
      : QAbstractListModel(parent), job_(job), count_(job.entryCount()) {
    connect(&job, &OpenJob::listChanged, this, [this] {
      beginResetModel();
      count_ = job_.entryCount();
      endResetModel();
    });
    connect(&job, &OpenJob::entriesAppended, this, [this] {
      if (job_.entryCount() == count_) return;
      beginInsertRows({}, count_, job_.entryCount() - 1);
      count_ = job_.entryCount();
      endInsertRows();
    });
    connect(&job, &OpenJob::entryChanged, this,
            [this](int position) { emit dataChanged(index(position), index(position)); });
  }

  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : count_; }

  QVariant data(const QModelIndex& line, int role) const override {
    if (line.row() >= job_.entryCount()) return {};
    const JobEntry& entry = job_.list().entries[line.row()];
    if (role == Qt::DisplayRole) return QString::fromStdString(entry.title());
    return role == Qt::ToolTipRole ? toolTipOf(entry) : QVariant();
  }

 private:
  QString toolTipOf(const JobEntry& entry) const {
    QStringList meanings;
    for (const EntrySign& sign : signsOf(entry, job_.session().preferences())) meanings << sign.meaning;
    QString text = QString::fromStdString(sourcePathOf(entry, job_.session().ownPicturePath())) + "\n" +
                   meanings.join(", ");
    if (entry.status == JobEntryStatus::done) text += "\nFertig";
    if (entry.status == JobEntryStatus::failed)
      text +=
          QString::fromStdString("\nFehlgeschlagen" + (entry.failure.empty() ? "" : ": " + entry.failure));
    return "<qt>" + text.toHtmlEscaped().replace('\n', "<br>");
  }

  const OpenJob& job_;
  int count_;
};

class EntryPainter : public QStyledItemDelegate {
 public:
  EntryPainter(const OpenJob& job, EntryList& list) : QStyledItemDelegate(&list), job_(job), list_(list) {}

  QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
    return {1, entryLineHeight};
  }

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& line) const override {
    if (line.row() >= job_.entryCount()) return;
    const JobEntry& entry = job_.list().entries[line.row()];
    painter->save();
    paintGround(*painter, option, line.row() == list_.editedPosition());
    QRect room = option.rect.adjusted(entryMargin, entryMargin, -entryMargin, -entryMargin);
    paintThumbnail(*painter, {room.topLeft(), QSize(entryThumbnailSide, entryThumbnailSide)}, entry,
                   option.palette);
    room.setLeft(room.left() + entryThumbnailSide + entryMargin);
    for (int top = room.top(); const EntrySign& sign : signsOf(entry, job_.session().preferences())) {
      artwork(sign.art).paint(painter, {room.left(), top, entrySignSide, entrySignSide});
      top += entrySignSide + 1;
    }
    room.setLeft(room.left() + entrySignSide + entryMargin);
    paintStatus(*painter, room, entry.status);
    paintTexts(*painter, room, entry, option);
    painter->restore();
  }

 private:
  static void paintGround(QPainter& painter, const QStyleOptionViewItem& option, bool isEdited) {
    constexpr int selectionAlpha = 90;
    QColor chosen = option.palette.color(QPalette::Active, QPalette::Highlight);
    if (isEdited) {
      painter.setPen(QPen(chosen.lighter(), 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
      painter.drawRect(option.rect.adjusted(1, 1, -1, -2));
    }
    chosen.setAlpha(selectionAlpha);
    if (option.state & QStyle::State_Selected) painter.fillRect(option.rect, chosen);
    painter.setPen(option.palette.color(QPalette::Window));
    painter.drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
  }

  void paintThumbnail(QPainter& painter, const QRect& box, const JobEntry& entry,
                      const QPalette& palette) const {
    if (!entry.thumbnail) return painter.fillRect(box, palette.window());
    const QImage image = list_.screenColors.toScreen(*entry.thumbnail);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(box.topLeft() + QPoint(box.width() - image.width(), box.height() - image.height()) / 2,
                      image);
  }

  static void paintStatus(QPainter& painter, const QRect& room, JobEntryStatus status) {
    if (status == JobEntryStatus::pending) return;
    const char* art = status == JobEntryStatus::running ? "entry-running"
                      : status == JobEntryStatus::done  ? "entry-done"
                                                        : "stop";
    artwork(art).paint(&painter, {room.right() - entrySignSide + 1, room.bottom() - entrySignSide + 1,
                                  entrySignSide, entrySignSide});
  }

  void paintTexts(QPainter& painter, const QRect& room, const JobEntry& entry,
                  const QStyleOptionViewItem& option) const {
    constexpr int titleHeight = 17, detailHeight = 14, detailPixels = 11;
    const auto texts = entryLineTexts(entry, job_.session().preferences());
    QRect place(room.left(), option.rect.top() + 3, room.width(), titleHeight);
    QFont font = option.font;
    painter.setPen(option.palette.color(QPalette::Active, QPalette::Text));
    for (const std::string& text : texts) {
      painter.setFont(font);
      painter.drawText(
          place, Qt::AlignVCenter,
          painter.fontMetrics().elidedText(QString::fromStdString(text), Qt::ElideMiddle, place.width()));
      place = {place.left(), place.bottom() + 1, place.width(), detailHeight};
      font.setPixelSize(detailPixels);
      painter.setPen(quietTextColor);
    }
  }

  const OpenJob& job_;
  const EntryList& list_;
};

}  // namespace

EntryList::EntryList(OpenJob* job) {
  setModel(new EntryModel(*job, this));
  setItemDelegate(new EntryPainter(*job, *this));
  setUniformItemSizes(true);
  setSelectionMode(ExtendedSelection);
  setVerticalScrollMode(ScrollPerPixel);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setAcceptDrops(true);
  connect(model(), &QAbstractItemModel::rowsInserted, this, &QListView::scrollToBottom);
}

std::vector<int> EntryList::selectedPositions() const {
  std::vector<int> positions;
  for (const QItemSelectionRange& range : selectionModel()->selection())
    for (int position = range.top(); position <= range.bottom(); ++position) positions.push_back(position);
  std::ranges::sort(positions);
  positions.erase(std::ranges::unique(positions).begin(), positions.end());
  return positions;
}

void EntryList::selectOnly(int position) {
  selectionModel()->setCurrentIndex(model()->index(position, 0), QItemSelectionModel::ClearAndSelect);
}

void EntryList::setEditedPosition(int position) {
  editedPosition_ = position;
  viewport()->update();
}

void EntryList::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
  QListView::selectionChanged(selected, deselected);
  emit selectionEdited();
}

QItemSelectionModel::SelectionFlags EntryList::selectionCommand(const QModelIndex& index,
                                                                const QEvent* event) const {
  const auto command = QListView::selectionCommand(index, event);
  const bool togglesEdited = index.row() == editedPosition_ && command.testFlag(QItemSelectionModel::Toggle);
  return editedPosition_ >= 0 && (togglesEdited || !index.isValid()) ? QItemSelectionModel::NoUpdate
                                                                     : command;
}

void EntryList::paintEvent(QPaintEvent* event) {
  QListView::paintEvent(event);
  if (model()->rowCount() > 0) return;
  QPainter painter(viewport());
  painter.setPen(quietTextColor);
  painter.drawText(viewport()->rect().adjusted(2 * entryMargin, 0, -2 * entryMargin, 0),
                   Qt::AlignCenter | Qt::TextWordWrap,
                   "Ziehen Sie Rahmen, Bilddateien oder einen Ordner hierher.");
}

bool EntryList::takesDrop(QDropEvent& event) const {
  return takeAsCopy(event, acceptsDrop && acceptsDrop(*event.mimeData()));
}

void EntryList::dragEnterEvent(QDragEnterEvent* event) {
  takesDrop(*event);
}

void EntryList::dragMoveEvent(QDragMoveEvent* event) {
  takesDrop(*event);
}

void EntryList::dropEvent(QDropEvent* event) {
  if (takesDrop(*event)) onDrop(*event->mimeData());
}
