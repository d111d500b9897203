#include "print/dialog/canvas/page_aids.h"

#include <QRegion>
#include <algorithm>
#include <cmath>

#include "print/layout/frame_geometry.h"
#include "print/layout/guides.h"
#include "print/layout/handles.h"
#include "print/painter/page_painter.h"
#include "widgets/look/look.h"

namespace {

constexpr QColor cellColor(255, 0, 200), textCellColor(192, 0, 192), textBoxColor(192, 192, 192);
constexpr QColor guideColor(0, 255, 255), marginColor(224, 224, 224);

/// While it lives, the painter's origin is the centre of an element's frame and its axes are the frame's.
class FrameAxes {
 public:
  FrameAxes(const PageAids& aids, const LayoutElement& element) : painter_(aids.painter) {
    const QRectF shown = aids.view.mapRect(toQRectF(element.frame));
    frame = shown.translated(-shown.center());
    painter_.save();
    painter_.setRenderHint(QPainter::Antialiasing, std::fmod(element.angle, 90) != 0);
    painter_.translate(shown.center());
    painter_.rotate(element.angle);
    painter_.setBrush(Qt::NoBrush);
  }
  ~FrameAxes() { painter_.restore(); }
  FrameAxes(const FrameAxes&) = delete;
  FrameAxes& operator=(const FrameAxes&) = delete;

  QRectF frame;

 private:
  QPainter& painter_;
};

QColor withAlpha(QColor color, int alpha) {
  color.setAlpha(alpha);
  return color;
}

/// The places of the lines between two points of the screen. Of a fine grid only every n-th line shows.
std::vector<double> shownGridLines(const GridLines& lines, double scale, double offset, double from,
                                   double to) {
  constexpr double finest = 3;
  if (lines.count == 0) return {};
  const double every = std::ceil(finest / (lines.step * scale)), step = every * lines.step * scale;
  const double first = lines.first * scale + offset;
  const double last = std::min(lines.position(lines.count - 1) * scale + offset + 1e-6, to);
  std::vector<double> places;
  for (double index = std::max(std::floor((from - first) / step), 0.0); first + index * step <= last;
       ++index) {
    places.push_back(first + index * step);
  }
  return places;
}

void drawHandles(QPainter& painter, const QRectF& frame, bool cropMode, const QColor& accent) {
  painter.setPen(QPen(accent, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
  painter.drawRect(frame);
  const QPointF grip(frame.right() + rotationHandleDistance, 0);
  painter.setPen(QPen(accent, 1));
  painter.drawLine(QPointF(frame.right(), 0), grip);
  painter.setBrush(cropMode ? QColor(Qt::black) : QColor(Qt::white));
  for (const double x : {frame.left(), 0.0, frame.right()}) {
    for (const double y : {frame.top(), 0.0, frame.bottom()}) {
      if (x != 0 || y != 0) painter.drawRect(QRectF(x - 3, y - 3, 6, 6));
    }
  }
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setBrush(Qt::white);
  painter.drawEllipse(grip, 4, 4);
}

}  // namespace

void PageAids::drawSheet() const {
  const QRect sheet = view.mapRect(QRectF(0, 0, paper.width, paper.height)).toRect();
  for (const QRect& ground : QRegion(area) - sheet) painter.fillRect(ground, pictureGround);
  painter.fillRect(sheet & area, Qt::white);
  painter.setPen(QPen(marginColor, 0));
  if (layout.showsGuides) painter.drawRect(view.mapRect(toQRectF(paper.pageRect)));
  for (const LayoutElement& cell : layout.page().elements) {
    if (!layout.showsTemplates || !cell.isPictureCell() || cell.partner == 0) continue;
    const FrameAxes axes(*this, cell);
    painter.setPen(QPen(withAlpha(cellColor, 70), 0));
    painter.drawRect(axes.frame);
  }
}

void PageAids::veilUnprintable() const {
  constexpr int veil = 190;
  const QRect sheet = view.mapRect(QRectF(0, 0, paper.width, paper.height)).toRect();
  const QRect printable = view.mapRect(toQRectF(paper.printable)).toAlignedRect();
  for (const QRect& ground : QRegion(area) - sheet) painter.fillRect(ground, withAlpha(pictureGround, veil));
  for (const QRect& margin : QRegion(area & sheet) - printable)
    painter.fillRect(margin, withAlpha(Qt::white, veil));
}

void PageAids::drawGrid() const {
  const GridSettings& grid = layout.grid;
  if (!grid.isShown) return;
  const auto columns =
      shownGridLines(gridColumns(grid, paper), view.m11(), view.dx(), area.left(), area.right() + 2);
  const auto rows =
      shownGridLines(gridRows(grid, paper), view.m22(), view.dy(), area.top(), area.bottom() + 2);
  painter.setPen(QPen(QColor(grid.color.red, grid.color.green, grid.color.blue), 1));
  std::vector<QPointF> dots(columns.size());
  for (const double y : rows) {
    std::ranges::transform(columns, dots.begin(),
                           [y](double x) { return QPointF(std::floor(x), std::floor(y)); });
    painter.drawPoints(dots.data(), int(dots.size()));
  }
}

void PageAids::drawGuides() const {
  if (!layout.showsGuides) return;
  for (const GuideLine& guide : layout.page().guides) {
    const QPointF at = view.map(QPointF(guide.position, guide.position));
    painter.fillRect(guide.isHorizontal ? QRectF(area.left(), std::floor(at.y()), area.width(), 1)
                                        : QRectF(std::floor(at.x()), area.top(), 1, area.height()),
                     guideColor);
  }
}

void PageAids::drawMarks(const LayoutElement& element) const {
  const bool isEmptyCell = element.isPictureCell() && element.partner == 0;
  const bool isTextBox = element.isFreeText && layout.showsTextBoxes;
  if (!isEmptyCell && !isTextBox && !element.isSelected) return;
  const FrameAxes axes(*this, element);
  if (isEmptyCell || isTextBox) {
    painter.setPen(QPen(isEmptyCell ? cellColor : element.isCell ? textCellColor : textBoxColor, 0));
    painter.drawRect(axes.frame);
  }
  if (isEmptyCell) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(withAlpha(cellColor, 70), 0));
    painter.drawLine(axes.frame.topLeft(), axes.frame.bottomRight());
    painter.drawLine(axes.frame.topRight(), axes.frame.bottomLeft());
  }
  if (element.isSelected) drawHandles(painter, axes.frame, element.cropMode, accent);
}

void PageAids::drawTextBox(const PageElement& element, const DoubleRect& box) const {
  const FrameAxes axes(*this, {.frame = element.frame, .angle = element.angle});
  painter.setPen(QPen(textBoxColor, 0));
  painter.drawRect(view.mapRect(toQRectF(box)).translated(-view.map(toQRectF(element.frame).center())));
}

void PageAids::drawOverflowMark(const LayoutElement& element) const {
  const FrameAxes axes(*this, element);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(Qt::red, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.translate(0, axes.frame.bottom());
  painter.drawLine(0, -18, 0, -7);
  painter.drawPolyline(QPolygon({{-5, -12}, {0, -7}, {5, -12}}));
}

void PageAids::drawBand(const DoubleRect& band) const {
  const QRect shown = view.mapRect(toQRectF(band)).toRect();
  painter.fillRect(shown, withAlpha(accent, 50));
  painter.setPen(QPen(accent, 1));
  painter.drawRect(shown);
}

void PageAids::drawDropTarget(const LayoutElement& cell) const {
  const FrameAxes axes(*this, cell);
  painter.fillRect(axes.frame, withAlpha(accent, 90));
}
