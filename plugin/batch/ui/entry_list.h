#pragma once

#include <QListView>
#include <functional>
#include <vector>

#include "browser/picture_supply.h"

class OpenJob;
class QMimeData;

/// Shows the entries of the open job, each with its thumbnail, signs, texts and status, and takes drops.
class EntryList : public QListView {
  Q_OBJECT
 public:
  explicit EntryList(OpenJob* job);

  /// They are in the order of the list.
  std::vector<int> selectedPositions() const;
  void selectOnly(int position);
  /// This line gets a frame, and stays selected whatever is clicked. -1 stands for none.
  void setEditedPosition(int position);
  int editedPosition() const { return editedPosition_; }
  void scrollToPosition(int position) { scrollTo(model()->index(position, 0)); }

  ScreenColors screenColors;
  std::function<bool(const QMimeData& data)> acceptsDrop;
  std::function<void(const QMimeData& data)> onDrop;

 signals:
  void selectionEdited();

 protected:
  void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
  QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                       const QEvent* event) const override;
  void paintEvent(QPaintEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dragMoveEvent(QDragMoveEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  bool takesDrop(QDropEvent& event) const;

  int editedPosition_ = -1;
};
