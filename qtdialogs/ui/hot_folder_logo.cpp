#include "qtdialogs/ui/hot_folder_logo.h"

#include <QPaintEvent>
#include <QPainter>

#include "widgets/look/artwork.h"

namespace {

constexpr int logoFolderSide = 32, logoArrowCount = 3, logoArrowWidth = 10;
constexpr QRect logoArrows(logoFolderSide + 2, 0, logoArrowCount* logoArrowWidth, logoFolderSide);

}  // namespace

HotFolderLogo::HotFolderLogo() {
  setFixedSize(2 * logoArrows.left() + logoArrows.width(), logoFolderSide);
}

void HotFolderLogo::setRunning(bool isRunning) {
  // The logo runs all night, so it moves seldom.
  constexpr int millisecondsPerStep = 600;
  if (isRunning) {
    timer_.start(millisecondsPerStep, this);
  } else {
    timer_.stop();
  }
  update();
}

void HotFolderLogo::timerEvent(QTimerEvent*) {
  litArrow_ = (litArrow_ + 1) % logoArrowCount;
  update(logoArrows);
}

void HotFolderLogo::paintEvent(QPaintEvent* event) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (event->rect() != logoArrows) {
    for (const int left : {0, width() - logoFolderSide})
      artwork("folder").paint(&painter, {left, 0, logoFolderSide, logoFolderSide});
  }
  for (int arrow = 0; arrow < logoArrowCount; ++arrow) {
    const bool isLit = timer_.isActive() && arrow == litArrow_;
    painter.setPen(
        QPen(isLit ? palette().link() : palette().mid(), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF tip(logoArrows.left() + (arrow + 0.7) * logoArrowWidth, height() / 2.0);
    painter.drawPolyline(QPolygonF({tip + QPointF(-4, -5), tip, tip + QPointF(-4, 5)}));
  }
}
