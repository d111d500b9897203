#include "tonal/ui/pipette/pipette_panel.h"

#include <QMouseEvent>
#include <QPainter>

#include "widgets/controls/color_swatch.h"
#include "widgets/look/artwork.h"
#include "widgets/look/look.h"

namespace {

// In points.
constexpr int margin = 4, pipetteLabelWidth = 26, leastColumnWidth = 34, swatchHeight = 12;
constexpr int mostColumns = 3;

}  // namespace

PipettePanel::PipettePanel() {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void PipettePanel::setReadout(PipetteReadout readout) {
  if (readout == readout_) return;
  if (readout.labels.size() != readout_.labels.size()) updateGeometry();
  readout_ = std::move(readout);
  update();
}

QRect PipettePanel::numberRect() const {
  return {margin, margin, pipetteLabelWidth - margin, lineHeight()};
}

QSize PipettePanel::sizeHint() const {
  return {2 * margin + pipetteLabelWidth + mostColumns * leastColumnWidth,
          3 * margin + swatchHeight + (1 + int(readout_.labels.size())) * lineHeight()};
}

void PipettePanel::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  activateWindow();  // a floating panel then has the keys for closing
  const bool isOnNumber = numberRect().adjusted(-margin, -margin, margin, margin).contains(event->pos());
  isOnNumber ? emit numberClicked() : emit valuesClicked();
}

void PipettePanel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(palette().alternateBase());
  painter.drawRoundedRect(rect(), cornerRadius, cornerRadius);
  drawHeading(painter);

  painter.setPen(quietTextColor);
  QRect line = numberRect().translated(0, lineHeight() + swatchHeight + margin);
  for (const std::string& label : readout_.labels) {
    painter.drawText(line, Qt::AlignCenter, QString::fromStdString(label));
    line.translate(0, lineHeight());
  }
  for (int index = 0; index < std::ssize(readout_.columns); ++index) drawColumn(painter, index);
}

void PipettePanel::drawHeading(QPainter& painter) const {
  painter.setBrush(readout_.isActive ? palette().highlight() : palette().button());
  painter.drawRoundedRect(numberRect(), cornerRadius, cornerRadius);
  painter.setPen((readout_.isActive ? palette().highlightedText() : palette().text()).color());
  painter.drawText(numberRect(), Qt::AlignCenter, "#" + QString::number(readout_.number));

  const QRect rest(margin + pipetteLabelWidth, margin, width() - 2 * margin - pipetteLabelWidth,
                   lineHeight());
  painter.setPen(quietTextColor);
  painter.drawText(rest, Qt::AlignLeft | Qt::AlignVCenter, QString::fromStdString(readout_.space));
  if (readout_.printedInstead)
    artwork("warning").paint(&painter, rest.adjusted(rest.width() - rest.height(), 0, 0, 0));
}

void PipettePanel::drawColumn(QPainter& painter, int index) const {
  const PipetteReadout::Column& column = readout_.columns[index];
  const int count = int(readout_.columns.size()), room = width() - 2 * margin - pipetteLabelWidth;
  const int left = room * index / count, right = room * (index + 1) / count;
  const QRect swatch(margin + pipetteLabelWidth + left, lineHeight() + margin + margin / 2, right - left,
                     swatchHeight);
  const bool isLast = index + 1 == count;
  drawColorSwatch(painter, swatch, column.color);
  if (isLast && readout_.printedInstead)
    drawColorSwatch(painter, swatch.adjusted(0, 0, 0, -swatchHeight / 2), *readout_.printedInstead);

  painter.setPen(isLast ? palette().text().color() : quietTextColor);
  const int digits = fontMetrics().horizontalAdvance("-000");
  QRect line(swatch.center().x() - digits / 2, swatch.bottom() + 1 + margin / 2, digits, lineHeight());
  for (const int value : column.values) {
    painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, QString::number(value));
    line.translate(0, lineHeight());
  }
}
