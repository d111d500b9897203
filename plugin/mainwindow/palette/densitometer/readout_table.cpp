/*
 * Paints rows of a label, the value before and the value after, with an arrow between them, and
 * reports clicks as signals. The owner hands over complete rows through setRows. Painting and hit
 * testing share rowHeight and labelWidth, so a click lands on the row that is seen there.
 */
#include "mainwindow/palette/densitometer/readout_table.h"

#include <QMouseEvent>
#include <QPainter>

#include "widgets/look/look.h"

namespace {

constexpr int mostRows = 5;
constexpr int labelWidth = 24, arrowWidth = 24, valueWidth = 40, rightMargin = 6;
constexpr int tallestRow = 22;

}  // namespace

ReadoutTable::ReadoutTable() {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void ReadoutTable::setRows(std::vector<Row> rows) {
  // Equal rows cause no repaint, which matters since they are set with each measurement.
  if (rows == rows_) return;
  rows_ = std::move(rows);
  update();
}

bool ReadoutTable::isOnLabels(QPoint place) const {
  return place.x() < labelWidth;
}

QSize ReadoutTable::sizeHint() const {
  // Room for five rows whatever their number, so that the page keeps its height when the space
  // changes.
  return {labelWidth + arrowWidth + 2 * valueWidth + rightMargin, mostRows * fontMetrics().height()};
}

int ReadoutTable::rowHeight() const {
  // Five rows in a height of 80 get 16 each, while a single one stops at 22. The lower limit of 1
  // prevents a division by zero without rows.
  return std::min(tallestRow, height() / std::max(1, int(rows_.size())));
}

void ReadoutTable::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const int valueRoom = (width() - labelWidth) / 2;
  const auto textOf = [](std::optional<int> value) { return value ? QString::number(*value) : QString("–"); };
  for (int top = 0; const Row& row : rows_) {
    const auto cell = [&](int left, int cellWidth) { return QRect(left, top, cellWidth, rowHeight()); };
    painter.setOpacity(row.isDimmed ? disabledOpacity : 1);
    painter.setPen(quietTextColor);
    painter.drawText(cell(labelWidth + valueRoom - arrowWidth / 2, arrowWidth), Qt::AlignCenter, "→");
    // Centres the value's box in its half and moves it left by the margin: a room of 55 gives 7 -
    // 6 = 1.
    const int indent = (valueRoom - valueWidth) / 2 - rightMargin;
    painter.drawText(cell(labelWidth + indent, valueWidth), Qt::AlignRight | Qt::AlignVCenter,
                     textOf(row.before));
    painter.setPen(palette().text().color());
    painter.drawText(cell(0, labelWidth), Qt::AlignCenter, QString::fromStdString(row.label));
    painter.drawText(cell(labelWidth + valueRoom + indent, valueWidth), Qt::AlignRight | Qt::AlignVCenter,
                     textOf(row.after));
    top += rowHeight();
  }
}

void ReadoutTable::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  if (!isOnLabels(event->pos())) return emit valuesClicked();
  // Fewer rows than fit leave space below them, where a click means nothing.
  if (const int row = event->pos().y() / rowHeight(); row < std::ssize(rows_)) emit labelClicked(row);
}

void ReadoutTable::mouseDoubleClickEvent(QMouseEvent* event) {
  // Qt sends this in place of the second press, so on the values it must count as a click, or
  // quick clicking would skip steps.
  isOnLabels(event->pos()) ? emit labelDoubleClicked() : mousePressEvent(event);
}
