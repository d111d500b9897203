#pragma once

#include <QToolButton>
#include <QWidget>
#include <optional>

#include "browser/picture_drag.h"
#include "print/dialog/layout_editor.h"

/// The numbers of the pages. A click shows a page, and pictures can be dropped on it.
class CblPageNumberBar : public QWidget {
  Q_OBJECT

 public:
  explicit CblPageNumberBar(LayoutEditor* editor);

  /// Marks the number at this place of the screen, and answers its page. The current page is no target.
  std::optional<int> markPageAt(std::optional<QPoint> place);
  QRect rectOfPage(int page) const;

  QSize sizeHint() const override { return {200, 24}; }

 signals:
  void picturesDropped(const PictureDrag& drag, int page);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dragMoveEvent(QDragMoveEvent* event) override;
  void dragLeaveEvent(QDragLeaveEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  QToolButton* addArrow(Qt::ArrowType arrow, int step);
  int numberWidth() const;
  int shownCount() const;
  void followLayout();
  void scrollTo(int first);

  LayoutEditor& editor_;
  QToolButton *back_, *forward_;
  int first_ = 0, pageCount_ = 0, currentPage_ = 0;
  std::optional<int> marked_;
};
