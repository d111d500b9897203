#include "print/dialog/canvas/page_number_bar.h"

#include <QDragEnterEvent>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "widgets/input/drops.h"
#include "widgets/look/look.h"

namespace {
constexpr int pageArrowWidth = 18;
}

CblPageNumberBar::CblPageNumberBar(LayoutEditor* editor)
    : editor_(*editor), back_(addArrow(Qt::LeftArrow, -1)), forward_(addArrow(Qt::RightArrow, 1)) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  setMouseTracking(true);
  setAcceptDrops(true);
  connect(editor, &LayoutEditor::changed, this, [this] {
    if (pageCount_ != editor_.layout().pageCount() || currentPage_ != editor_.layout().currentPage)
      followLayout();
  });
  followLayout();
}

QToolButton* CblPageNumberBar::addArrow(Qt::ArrowType arrow, int step) {
  auto* button = new QToolButton(this);
  button->setArrowType(arrow);
  button->setAutoRaise(true);
  button->setFocusPolicy(Qt::NoFocus);
  button->setAutoRepeat(true);
  button->setAutoRepeatInterval(125);
  connect(button, &QToolButton::clicked, this, [=, this] { scrollTo(first_ + step); });
  return button;
}

std::optional<int> CblPageNumberBar::markPageAt(std::optional<QPoint> place) {
  std::optional<int> found;
  for (int page = first_; place && page < first_ + shownCount(); ++page) {
    if (page != currentPage_ && rectOfPage(page).contains(mapFromGlobal(*place))) found = page;
  }
  if (std::exchange(marked_, found) != found) update();
  return found;
}

QRect CblPageNumberBar::rectOfPage(int page) const {
  return {pageArrowWidth + (page - first_) * numberWidth(), 0, numberWidth(), height()};
}

int CblPageNumberBar::numberWidth() const {
  return std::max(fontMetrics().horizontalAdvance(QString::number(pageCount_)) + 12, 28);
}

int CblPageNumberBar::shownCount() const {
  return std::clamp((width() - 2 * pageArrowWidth) / numberWidth(), 1, pageCount_);
}

void CblPageNumberBar::followLayout() {
  pageCount_ = editor_.layout().pageCount();
  currentPage_ = editor_.layout().currentPage;
  scrollTo(std::clamp(first_, currentPage_ - shownCount() + 1, currentPage_));
}

void CblPageNumberBar::scrollTo(int first) {
  first_ = std::clamp(first, 0, pageCount_ - shownCount());
  marked_.reset();
  back_->setGeometry(0, 0, pageArrowWidth, height());
  forward_->setGeometry(rectOfPage(first_ + shownCount()).left(), 0, pageArrowWidth, height());
  back_->setVisible(first_ > 0);
  forward_->setVisible(first_ + shownCount() < pageCount_);
  update();
}

void CblPageNumberBar::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  for (int page = first_; page < first_ + shownCount(); ++page) {
    const QRectF box = QRectF(rectOfPage(page)).adjusted(1.5, 1.5, -1.5, -1.5);
    painter.setPen(page == marked_ ? QPen(palette().highlight().color().lighter()) : QPen(Qt::NoPen));
    painter.setBrush(page == currentPage_ ? palette().highlight() : palette().button());
    painter.drawRoundedRect(box, cornerRadius, cornerRadius);
    painter.setPen(palette().color(page == currentPage_ ? QPalette::HighlightedText : QPalette::ButtonText));
    painter.drawText(box, Qt::AlignCenter, QString::number(page + 1));
  }
}

void CblPageNumberBar::resizeEvent(QResizeEvent*) {
  followLayout();
}

void CblPageNumberBar::mousePressEvent(QMouseEvent* event) {
  const auto page = markPageAt(event->globalPosition().toPoint());
  if (page && event->button() == Qt::LeftButton)
    editor_.amend([&](Layout& layout) { layout.currentPage = *page; });
}

void CblPageNumberBar::mouseMoveEvent(QMouseEvent* event) {
  markPageAt(event->globalPosition().toPoint());
}

void CblPageNumberBar::leaveEvent(QEvent*) {
  markPageAt({});
}

void CblPageNumberBar::dragEnterEvent(QDragEnterEvent* event) {
  takeAsCopy(*event, readPictureDrag(*event->mimeData()).has_value());
}

void CblPageNumberBar::dragMoveEvent(QDragMoveEvent* event) {
  takeAsCopy(*event, markPageAt(mapToGlobal(event->position().toPoint())).has_value());
}

void CblPageNumberBar::dragLeaveEvent(QDragLeaveEvent*) {
  markPageAt({});
}

void CblPageNumberBar::dropEvent(QDropEvent* event) {
  const auto page = markPageAt(mapToGlobal(event->position().toPoint()));
  const auto drag = readPictureDrag(*event->mimeData());
  markPageAt({});
  if (takeAsCopy(*event, page && drag)) emit picturesDropped(*drag, *page);
}
