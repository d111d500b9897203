#include "widgets/controls/scroller.h"

#include <QKeyEvent>
#include <QScrollBar>
#include <QStackedWidget>
#include <algorithm>

/// Points; less would show nothing that could be used.
static constexpr int leastContentHeight = 72;

CblScroller::CblScroller(QWidget* content) {
  setFrameShape(QFrame::NoFrame);
  setFocusPolicy(Qt::NoFocus);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setWidgetResizable(true);
  setSizePolicy(content->sizePolicy());
  setWidget(content);
}

void CblScroller::doWithout(int height) {
  CblScroller* inner = widget()->findChild<CblScroller*>();
  int given = 0;
  if (inner && inner->isVisibleTo(widget())) {
    given = std::clamp(inner->contentSize().height() - leastContentHeight, 0, height);
    inner->doWithout(given);
  }
  if (std::exchange(missing_, height) == height && hidden_ == height - given) return;
  hidden_ = height - given;
  updateGeometry();
}

QSize CblScroller::contentSize() const {
  return widget()->minimumSizeHint().expandedTo(widget()->minimumSize());
}

QSize CblScroller::sizeHint() const {
  return widget()->sizeHint().expandedTo(contentSize()).boundedTo(widget()->maximumSize());
}

QSize CblScroller::minimumSizeHint() const {
  const int bar = hidden_ > 0 ? verticalScrollBar()->sizeHint().width() : 0;
  return contentSize() + QSize(bar, -hidden_);
}

bool CblScroller::event(QEvent* event) {
  if (event->type() == QEvent::LayoutRequest) {
    fitPage();
    updateGeometry();
  }
  return QScrollArea::event(event);
}

/// There is room for the highest of several pages, but only the one in front needs a bar.
void CblScroller::fitPage() {
  const auto* pages = qobject_cast<QStackedWidget*>(widget());
  if (pages && pages->currentWidget())
    widget()->setMinimumHeight(std::max(1, pages->currentWidget()->minimumSizeHint().height()));
}

/// The keys that the content leaves over are the window's.
void CblScroller::keyPressEvent(QKeyEvent* event) {
  event->ignore();
}
