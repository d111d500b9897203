#include "tonal/ui/graphs/graph_widget.h"

#include <QMouseEvent>
#include <QPainter>

#include "tonal/ui/graphs/graph_look.h"
#include "widgets/look/look.h"

namespace {

constexpr double leastPlotSide = 6;  // points

}  // namespace

GraphWidget::GraphWidget(QSize size, Qt::CursorShape handleCursor)
    : size_(size), handleCursor_(handleCursor) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  setMouseTracking(true);
}

void GraphWidget::renewBackdrop() {
  backdrop_ = {};
  update();
}

void GraphWidget::paintEvent(QPaintEvent*) {
  if (plot().width() < leastPlotSide || plot().height() < leastPlotSide) return;
  if (backdrop_.size() != size() * devicePixelRatioF()) {
    backdrop_ = emptyBackdrop(*this);
    QPainter painter(&backdrop_);
    painter.setRenderHint(QPainter::Antialiasing);
    drawBackdrop(painter);
  }
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (!isEnabled()) painter.setOpacity(disabledOpacity);
  painter.drawPixmap(0, 0, backdrop_);
  drawForeground(painter);
}

void GraphWidget::hover(std::optional<int> handle) {
  if (std::exchange(hovered_, handle) == handle) return;
  handle ? setCursor(handleCursor_) : unsetCursor();
  update();
}

void GraphWidget::letGo() {
  isDragging_ = false;
  hover({});
}

void GraphWidget::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  hover(handleAt(event->position()));
  isDragging_ = hovered_.has_value();
  if (!isDragging_) return;
  update();
  pressHandle(*hovered_, *event);
}

void GraphWidget::mouseMoveEvent(QMouseEvent* event) {
  isDragging_ ? dragHandle(*hovered_, *event) : hover(handleAt(event->position()));
}

void GraphWidget::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !std::exchange(isDragging_, false)) return;
  releaseHandle();
  hover(handleAt(event->position()));
  update();
}

void GraphWidget::leaveEvent(QEvent*) {
  if (!isDragging_) hover({});
}
