#pragma once

#include <QAbstractScrollArea>
#include <QSplitter>

/// The base of the panes that the program draws itself: thumbnails, folders, rulers, pages. It has scroll
/// bars, a frame and a background. A pane says how large its content is and draws it; points and areas in its
/// operations are those of the content, wherever it is scrolled to.
class CblDlgControl : public QAbstractScrollArea {
 public:
  enum class Frame { none, sunken, raised };

  explicit CblDlgControl(Frame frame = Frame::none);

  /// The part of the content that can be seen.
  QRect getContentRect() const;
  QPoint getScrollPosition() const;
  void setScrollPosition(QPoint position);
  /// Scrolls no further than needed.
  void scrollIntoView(const QRect& area);
  /// Call it when the content has changed in size; `redraw` when only its look has.
  void recalculateLayout();
  void redraw(const QRect& area);
  void redraw() { viewport()->update(); }

  QSize minimumSizeHint() const override;

 protected:
  /// Arranges the content for a pane of this size and returns the size that it takes.
  virtual QSize arrangeContent(QSize pane) { return pane; }
  /// `area` is the part that must be drawn.
  virtual void drawContent(QPainter& painter, const QRect& area) = 0;
  /// The window's colour, unless a pane wants another.
  virtual QColor backgroundColor() const;
  /// One step of the scroll bars.
  virtual QSize scrollStep() const { return {20, 20}; }

  /// The point of a mouse or wheel event in the content.
  template <class Event>
  QPoint contentPoint(const Event& event) const {
    return event.position().toPoint() + getScrollPosition();
  }

  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
};

/// Two or more panes with bars between them that the user moves. None of them can be made to vanish.
class CblPaneSplitter : public QSplitter {
 public:
  explicit CblPaneSplitter(Qt::Orientation orientation = Qt::Vertical);

  /// The share of the first pane, 0 to 1.
  double getSplitRatio() const;
  void setSplitRatio(double ratio);
};
