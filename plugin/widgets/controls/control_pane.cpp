/*
 * Keeps a scrolled pane whose scroll bar values are the content point at the viewport's top left
 * corner. Layout asks the pane how much room its content takes and sets the bars from that;
 * painting shifts the painter by the scroll position, so drawing works in content coordinates. A
 * splitter beside it reads and sets the share of its first pane.
 */
#include "widgets/controls/control_pane.h"

#include <QPaintEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>

static constexpr int minimumPaneHeight = 50;

CblDlgControl::CblDlgControl(Frame frame) {
  viewport()->setBackgroundRole(QPalette::Window);
  setFrameStyle(frame == Frame::none
                    ? QFrame::NoFrame
                    : QFrame::StyledPanel | (frame == Frame::raised ? QFrame::Raised : QFrame::Sunken));
}

QRect CblDlgControl::getContentRect() const {
  return {getScrollPosition(), viewport()->size()};
}

QPoint CblDlgControl::getScrollPosition() const {
  return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

// The bars clamp these values to the range last set by `recalculateLayout`, so content that has
// grown must be laid out before scrolling to its new part.
void CblDlgControl::setScrollPosition(QPoint position) {
  horizontalScrollBar()->setValue(position.x());
  verticalScrollBar()->setValue(position.y());
}

void CblDlgControl::scrollIntoView(const QRect& area) {
  QRect shown = getContentRect();
  // Right and bottom come first, so that left and top win for an area larger than the view. With 0
  // to 99 shown, an area from 150 to 179 moves the view to 80; one from 150 to 349 moves it to 250
  // and then back to 150.
  shown.moveRight(std::max(shown.right(), area.right()));
  shown.moveBottom(std::max(shown.bottom(), area.bottom()));
  shown.moveLeft(std::min(shown.left(), area.left()));
  shown.moveTop(std::min(shown.top(), area.top()));
  setScrollPosition(shown.topLeft());
}

void CblDlgControl::recalculateLayout() {
  QSize pane = viewport()->size();
  QSize content = arrangeContent(pane);
  QSize step = scrollStep();
  auto setBar = [](QScrollBar& bar, int whole, int page, int singleStep) {
    // Content of 500 in a pane of 200 gives the range 0 to 300, whose last value shows the
    // content's end. Content that fits gives 0 to 0.
    bar.setRange(0, std::max(0, whole - page));
    bar.setPageStep(page);
    bar.setSingleStep(singleStep);
  };
  setBar(*horizontalScrollBar(), content.width(), pane.width(), step.width());
  setBar(*verticalScrollBar(), content.height(), pane.height(), step.height());
  viewport()->update();
}

void CblDlgControl::redraw(const QRect& area) {
  viewport()->update(area.translated(-getScrollPosition()));
}

QSize CblDlgControl::minimumSizeHint() const {
  return {minimumPaneHeight, minimumPaneHeight};
}

QColor CblDlgControl::backgroundColor() const {
  return palette().color(QPalette::Window);
}

void CblDlgControl::paintEvent(QPaintEvent* event) {
  QPainter painter(viewport());
  // Filled before the painter is shifted, because the event's rectangle is in viewport
  // coordinates.
  painter.fillRect(event->rect(), backgroundColor());
  painter.translate(-getScrollPosition());
  drawContent(painter, event->rect().translated(getScrollPosition()));
}

void CblDlgControl::resizeEvent(QResizeEvent*) {
  recalculateLayout();
}

CblPaneSplitter::CblPaneSplitter(Qt::Orientation orientation) : QSplitter(orientation) {
  setChildrenCollapsible(false);
}

double CblPaneSplitter::getSplitRatio() const {
  QList<int> panes = sizes();
  int whole = 0;
  for (int size : panes) whole += size;
  // The sizes add up to 0 without panes or before they have any room; the test then avoids both
  // the missing first pane and a division by zero.
  return whole == 0 ? 0 : static_cast<double>(panes[0]) / whole;
}

void CblPaneSplitter::setSplitRatio(double ratio) {
  constexpr int whole = 10000;  // only the proportion counts
  int first = qRound(std::clamp(ratio, 0.0, 1.0) * whole);
  setSizes({first, whole - first});
}
