#pragma once

#include <QAbstractScrollArea>
#include <QTimer>
#include <optional>
#include <unordered_map>

#include "browser/picture_drag.h"
#include "print/dialog/canvas/page_gestures.h"
#include "print/dialog/canvas/screen_pictures.h"
#include "print/dialog/layout_editor.h"
#include "print/painter/page_painter.h"
#include "print/text/picture_metadata.h"

class CblPageNumberBar;
class CblRuler;
struct PageAids;

/// The current page between its rulers. It is painted by the painter of the print, and the user arranges its
/// elements with pointer and keys.
class CblPageCanvas : public QAbstractScrollArea {
  Q_OBJECT

 public:
  CblPageCanvas(LayoutEditor* editor, ScreenPictures* pictures);

  /// Elements can be dragged onto its numbers.
  void setPageNumberBar(CblPageNumberBar* bar) { pageNumbers_ = bar; }

  /// Takes millimetres on the sheet to points of the viewport.
  const QTransform& pageTransform() const { return view_; }
  DoublePoint toPage(QPointF place) const;
  /// The millimetres of one point of the screen.
  double pointSize() const { return 1 / view_.m11(); }
  /// The top left corner of what is seen of the printable area.
  DoublePoint visibleCorner() const;

  /// At 1 the page has the size of its print.
  double getZoomFactor() const { return view_.m11() / pointsAtFullSize(); }
  double wholePageZoom() const;
  bool isZoomed() const { return zoom_.has_value(); }
  /// The middle of the view stays. Without a factor the whole page shows, in a window of any size.
  void setZoom(std::optional<double> factor);

  bool snaps() const { return snaps_; }
  void setSnaps(bool snaps) { snaps_ = snaps; }

  /// What the element takes of the page, with borders and texts.
  DoubleRect boundsOf(const LayoutElement& element);
  /// All places of these pictures take the shapes and orientations that their files have now.
  void followFiles(const std::vector<std::string>& paths);
  /// The element at a place of the viewport. Its texts count as its body.
  ElementHit hitAt(QPointF place);

  /// The text isn't painted while it is edited. An id of 0 shows all texts again.
  void hideText(ElementId id, TextRole role);
  /// It paints what belongs to the print but not to the layout, in millimetres.
  std::function<void(QPainter&)> paintOverElements;

 signals:
  void zoomChanged();
  /// The page's transform or the viewport's size may have changed.
  void viewChanged();
  /// The pointer is at this place of the sheet, or has left it. `element` is the one that it would drag, or
  /// 0.
  void hovered(std::optional<DoublePoint> place, ElementId element);
  void doubleClicked(ElementId element, TextRole role);
  void contextMenuRequested(QPoint placeOnScreen);
  void rulerDoubleClicked();
  void picturesDropped(const PictureDrag& drag, DoublePoint place);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;

  // These stand in page_canvas_input.cpp.
  bool eventFilter(QObject* ruler, QEvent* event) override;
  bool viewportEvent(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dragMoveEvent(QDragMoveEvent* event) override;
  void dragLeaveEvent(QDragLeaveEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  struct RunningGesture {
    PageGesture steps;
    QPointF pressedAt;  ///< on the screen
    bool hasMoved = false;
    std::optional<DoubleRect> band = {};
  };

  double pointsAtFullSize() const;
  DoubleRect areaToShow() const;
  void layOut();
  void placeSheet();
  void followLayout();
  void followPicture(const std::string& path);
  void wantSeenPictures();
  void updateRoughly(const QRect& area);
  QRect dirtyRectOf(const LayoutElement& element);
  void paintElement(QPainter& painter, const LayoutElement& element);
  std::optional<PageElement> shownElementOf(const LayoutElement& element) const;
  void drawTextMarks(const PageAids& aids, const LayoutElement& element);
  bool isOnText(const LayoutElement& element, TextRole role, DoublePoint place);
  QColor screenColorOf(PageColor color);

  PagePointer pointerAt(QPointF placeOnScreen, Qt::KeyboardModifiers keys);
  void beginGesture(PageGesture steps, QPointF placeOnScreen);
  void continueGesture(QPointF placeOnScreen, Qt::KeyboardModifiers keys);
  void finishGesture(QPointF placeOnScreen, Qt::KeyboardModifiers keys);
  void dropGesture();
  void trackHover(const PagePointer& pointer);
  void markDropCell(ElementId cell);
  bool moveByKey(const QKeyEvent& key);

  LayoutEditor& editor_;
  ScreenPictures& pictures_;
  CblRuler *topRuler_, *sideRuler_;
  CblPageNumberBar* pageNumbers_ = nullptr;
  std::unordered_map<QRgb, QColor> screenColors_;
  PagePainter painter_;

  std::optional<double> zoom_;
  QTransform view_;
  DoubleRect shownArea_;
  Paper shownPaper_;
  Layout shown_;  ///< It holds only the page that was shown last, to find what has changed.
  QTimer wanting_;
  /// While it runs, something is moving, and pictures are scaled and turned the fast way.
  QTimer refining_;
  QRect roughArea_;

  bool snaps_ = true;
  std::optional<RunningGesture> gesture_;
  std::optional<QPointF> pointerOnScreen_;
  ElementId dropCell_ = 0;

  std::pair<ElementId, TextRole> hiddenText_{};
  MetadataCache metadata_{[this] { viewport()->update(); }};
};
