#include "browser/grid_selection.h"

#include <algorithm>
#include <tuple>

namespace {

/// A place as it is seen when one looks in the arrow's direction: x is ahead, y is aside.
QPoint seenAlong(QPoint place, Qt::ArrowType arrow) {
  const QPoint turned = arrow == Qt::LeftArrow || arrow == Qt::RightArrow ? place : place.transposed();
  return {arrow == Qt::LeftArrow || arrow == Qt::UpArrow ? -turned.x() : turned.x(), turned.y()};
}

}  // namespace

void selectRange(GridElements& elements, std::size_t clicked) {
  std::size_t first = clicked, last = clicked;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    if (!elements[i].isSelected) continue;
    first = std::min(first, i);
    if (first == clicked) last = i;
  }
  for (std::size_t i = 0; i < elements.size(); ++i)
    elements[i].isSelected = i >= first && i <= last && !elements[i].isHidden;
}

std::optional<std::size_t> findElementInDirection(const GridElements& elements, QSize cell,
                                                  Qt::ArrowType arrow) {
  std::optional<QPoint> start;
  for (const CblRotatableElement& element : elements) {
    const QPoint place = seenAlong(element.place, arrow);
    if (passesFilter(element, EblItemFilter::selected) && (!start || place.x() > start->x())) start = place;
  }
  if (!start) return {};

  const int lineWidth = seenAlong({cell.width(), cell.height()}, arrow).y();
  std::optional<std::size_t> nearest;
  std::tuple<int, int, int> nearestRank;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    const QPoint way = seenAlong(elements[i].place, arrow) - *start;
    if (elements[i].isHidden || way.x() <= 0) continue;
    const std::tuple rank(std::abs(way.y()) / lineWidth, way.x(), std::abs(way.y()));
    if (nearest && rank >= nearestRank) continue;
    nearest = i;
    nearestRank = rank;
  }
  return nearest;
}
