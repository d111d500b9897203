#include "settings/ui/record_lists.h"

#include <QListWidget>
#include <algorithm>

#include "platform/string_table.h"
#include "settings/stores/presets.h"
#include "widgets/dialog.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

enum DeleteItem { deleteButton = 1469, closeButton = 1470, recordList = 1471, selectAllKey = 40008 };
constexpr int tips = 1559, position = 30;

class DeleteRecordsDialog : public CblDialog {
 public:
  DeleteRecordsDialog(QWidget* owner, const std::string& title, TaggedRecordFile& store,
                      const DeletableRecords& records)
      : CblDialog(owner, title,
                  column({list(recordList), row({space(), button(deleteButton, "Löschen"),
                                                 defaultButton(closeButton, "Schließen")})})),
        store_(store),
        records_(records),
        list_(*item<QListWidget>(*this, recordList)) {
    list_.setSelectionMode(QAbstractItemView::ExtendedSelection);
    for (const ListedRecord& record : listRecords(store, records.type, records.listing)) {
      const auto name = records.showName ? records.showName(record.name) : record.name;
      if (name) addRecord(QString::fromStdString(*name), record.id);
    }
    QObject::connect(&list_, &QListWidget::itemSelectionChanged, this, [this] { showWhatCanBeDone(); });
    showWhatCanBeDone();
    list_.setFocus();
    registerDialogToolTips(*this, tips);
    placeDialogAtSavedPosition(*this, position);
  }

 private:
  /// Sorted by what is shown, in which case doesn't count.
  void addRecord(const QString& name, std::int32_t id) {
    int row = list_.count();
    if (records_.listing.isSorted) {
      while (row > 0 && list_.item(row - 1)->text().compare(name, Qt::CaseInsensitive) > 0) --row;
    }
    auto* entry = new QListWidgetItem(name);
    entry->setData(Qt::UserRole, id);
    list_.insertItem(row, entry);
  }

  void onCommand(int id) override {
    if (id == deleteButton) {
      deleteSelected();
    } else if (id == selectAllKey) {
      list_.selectAll();
    } else if (id == closeButton) {
      endDialog(0);
    } else {
      CblDialog::onCommand(id);
    }
  }

  void showWhatCanBeDone() { enableDlgItem(*this, deleteButton, !list_.selectedItems().isEmpty()); }

  void deleteSelected() {
    QList<QListWidgetItem*> deletable, used;
    for (QListWidgetItem* entry : list_.selectedItems()) {
      (std::ranges::count(records_.usedIds, idOf(*entry)) > 0 ? used : deletable).append(entry);
    }
    if (deleteRecords(deletable)) {
      qDeleteAll(deletable);
    } else {
      showError(Text::entriesNotDeleted, this);
    }
    if (!used.isEmpty()) showError(Text::parameterIsInUse, this);
  }

  bool deleteRecords(const QList<QListWidgetItem*>& entries) {
    TaggedRecordFile::Changes changes(store_);
    for (const QListWidgetItem* entry : entries) {
      if (!records_.former)
        store_.deleteRecord(records_.type, idOf(*entry));
      else if (!retireRecord(store_, records_.type, *records_.former, idOf(*entry)))
        return false;
    }
    return changes.save();
  }

  static std::int32_t idOf(const QListWidgetItem& entry) { return entry.data(Qt::UserRole).toInt(); }

  TaggedRecordFile& store_;
  const DeletableRecords& records_;
  QListWidget& list_;
};

}  // namespace

void runDeleteRecordsDialog(QWidget* owner, const std::string& title, TaggedRecordFile& store,
                            const DeletableRecords& records) {
  DeleteRecordsDialog(owner, title, store, records).runModal();
}
