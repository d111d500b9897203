/*
 * Provides a section that folds under its title, and a layout that breaks a list of items into
 * columns. The title is a checkable button whose checked state means open; the section carries
 * that state over to its body. The layout learns its number of columns only while it places the
 * items, stores it in `columns_`, and has its size hints asked for again when the number changes.
 */
#include "widgets/controls/frames.h"

#include <QAbstractButton>
#include <QEvent>
#include <QPainter>
#include <QVBoxLayout>
#include <algorithm>

namespace {

class SectionTitle : public QAbstractButton {
 public:
  explicit SectionTitle(const std::string& title) {
    setText(QString::fromStdString(title));
    setCheckable(true);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    QFont strong = font();
    strong.setWeight(QFont::DemiBold);
    setFont(strong);
  }

  QSize sizeHint() const override { return fontMetrics().size(0, text()) + QSize(indent, 8); }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QBrush color = hasFocus() ? palette().link() : underMouse() ? palette().brightText() : palette().text();
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawText(rect().adjusted(indent, 0, 0, 0), Qt::AlignVCenter, text());
    painter.translate(5, height() / 2.0);
    // The arrow is drawn around the origin pointing right, so a quarter turn makes it point down
    // for an open section.
    if (isChecked()) painter.rotate(90);
    painter.drawPolyline(QPolygonF({{-2, -4}, {2, 0}, {-2, 4}}));
  }

 private:
  static constexpr int indent = 16;
};

}  // namespace

CblSection::CblSection(const std::string& title, bool open)
    : title_(new SectionTitle(title)), body_(new QWidget) {
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->addWidget(title_);
  layout->addWidget(body_);
  // Must follow the layout calls, which make the body a child of this widget; without a parent,
  // showing it would open a window of its own.
  setOpen(open);
  // `clicked` carries the state after the button has toggled itself. `edited` is emitted only
  // here, so a call of `setOpen` by the program stays silent.
  connect(title_, &QAbstractButton::clicked, this, [this](bool opened) {
    setOpen(opened);
    emit edited();
  });
}

void CblSection::setOpen(bool open) {
  title_->setChecked(open);
  // The Tab key goes from number to number, and stops only at a title that can be opened.
  title_->setFocusPolicy(open ? Qt::NoFocus : Qt::TabFocus);
  // `isOpen` reads this flag through `isHidden`, so its answer is right even while the section
  // itself isn't shown.
  body_->setVisible(open);
}

WrappingColumn::WrappingColumn() {
  setContentsMargins({});
  setSpacing(2);
}

QLayoutItem* WrappingColumn::itemAt(int index) const {
  return index >= 0 && index < count() ? items_[index].get() : nullptr;
}

QLayoutItem* WrappingColumn::takeAt(int index) {
  if (!itemAt(index)) return nullptr;
  // Released before the slot is erased, which would otherwise delete the item; the caller owns it
  // from here on.
  QLayoutItem* item = items_[index].release();
  items_.erase(items_.begin() + index);
  return item;
}

int WrappingColumn::columnWidth() const {
  int width = 0;
  for (const auto& item : items_) width = std::max(width, item->sizeHint().width());
  return width;
}

// The height is that of all items in a single column, while the width is for the columns of the
// last layout.
QSize WrappingColumn::sizeHint() const {
  int height = 0;
  for (const auto& item : items_) height += item->isEmpty() ? 0 : item->sizeHint().height() + spacing();
  return {minimumSize().width(), height};
}

QSize WrappingColumn::minimumSize() const {
  constexpr int leastItems = 4;
  // The height is counted in column widths, for at most four items. Six items 50 wide in two
  // columns with a spacing of 2 give 102 by 200.
  return {columns_ * (columnWidth() + spacing()) - spacing(), std::min(count(), leastItems) * columnWidth()};
}

void WrappingColumn::setGeometry(const QRect& area) {
  QLayout::setGeometry(area);
  int width = columnWidth(), column = 0, y = 0;
  for (const auto& item : items_) {
    if (item->isEmpty()) continue;
    int height = item->sizeHint().height();
    // In a height of 100, items 30 high with a spacing of 2 stand at 0, 32 and 64; the fourth
    // would end at 126 and opens a column. The test of `y` keeps an item that is too tall for the
    // area from leaving an empty column before it.
    if (y > 0 && y + height > area.height()) {
      ++column;
      y = 0;
    }
    item->setGeometry({area.x() + column * (width + spacing()), area.y() + y, width, height});
    y += height + spacing();
  }
  // Qt knows no width that depends on the height, so the width is asked for in a second round.
  if (std::exchange(columns_, column + 1) != column + 1)
    QMetaObject::invokeMethod(parentWidget(), &QWidget::updateGeometry, Qt::QueuedConnection);
}
