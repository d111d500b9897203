#include "print/layout/guides.h"

#include <algorithm>
#include <cmath>

#include "print/layout/frame_geometry.h"

namespace {

constexpr double snappingPoints = 4;
/// Positions that differ by less are the same.
constexpr double samePosition = 1e-4;

GridLines gridLinesOf(const GridSettings& grid, double value, double origin, double start, double length) {
  if (!(value > 0) || origin > length) return {};
  const double step =
      millimetersPer(grid.unit) * (grid.mode == GridSettings::Mode::distance ? value : 1 / value);
  constexpr double mostLines = 1e9;
  return {start + origin, step,
          static_cast<int>(std::min((length - origin + samePosition) / step, mostLines)) + 1};
}

/// What an element can be aligned to along x or along y.
struct LayoutAxis {
  std::vector<double> guides;
  GridLines grid;
  double areaStart = 0, areaEnd = 0;

  LayoutAxis(const Layout& layout, const Paper& paper, bool isX)
      : areaStart(isX ? paper.pageRect.x : paper.pageRect.y),
        areaEnd(areaStart + (isX ? paper.pageRect.width : paper.pageRect.height)) {
    for (const GuideLine& guide : layout.page().guides) {
      if (layout.showsGuides && guide.isHorizontal != isX) guides.push_back(guide.position);
    }
    if (layout.grid.isShown) grid = isX ? gridColumns(layout.grid, paper) : gridRows(layout.grid, paper);
  }

  double gridLineNear(double index) const {
    return grid.position(static_cast<int>(std::clamp(index, 0.0, grid.count - 1.0)));
  }

  std::optional<double> snapToGuides(double start, double length, double reach) const {
    std::optional<double> offset;
    for (double guide : guides) {
      for (double edge : {start + length / 2, start + length, start}) {
        if (std::abs(guide - edge) <= reach) offset = guide - edge;
      }
    }
    return offset;
  }

  std::optional<double> snapToGrid(double start, double reach) const {
    if (grid.count == 0) return std::nullopt;
    const double offset = gridLineNear(std::round((start - grid.first) / grid.step)) - start;
    return std::abs(offset) <= reach ? std::optional(offset) : std::nullopt;
  }

  std::optional<double> snapToLines(double start, double length, double reach) const {
    const auto offset = snapToGuides(start, length, reach);
    return offset ? offset : snapToGrid(start, reach);
  }

  double snap(double start, double length, double reach) const {
    if (const auto offset = snapToLines(start, length, reach)) return *offset;
    for (double offset : {areaEnd - start - length, areaStart - start}) {
      if (std::abs(offset) <= reach) return offset;
    }
    return 0;
  }

  /// The way to the nearest stop beyond `edge`, or 0. `direction` is 1 or -1.
  double wayToNextStop(double edge, double direction) const {
    std::vector<double> stops = guides;
    stops.insert(stops.end(), {areaStart, areaEnd});
    if (grid.count > 0) {
      const double nearest = std::round((edge - grid.first) / grid.step);
      stops.insert(stops.end(), {gridLineNear(nearest), gridLineNear(nearest + direction)});
    }
    double way = 0;
    for (double stop : stops) {
      const double distance = (stop - edge) * direction;
      if (distance > samePosition && (way == 0 || distance < way)) way = distance;
    }
    return way;
  }
};

DoublePoint directionOf(ArrowKey key) {
  const double sign = key == ArrowKey::left || key == ArrowKey::up ? -1 : 1;
  return key == ArrowKey::left || key == ArrowKey::right ? DoublePoint{sign, 0} : DoublePoint{0, sign};
}

/// A pair of partners moves once, also when both are selected.
template <class OffsetOf>
void moveEachSelected(LayoutPage& page, const OffsetOf& offsetOf) {
  for (LayoutElement& element : page.elements) {
    if (!element.isSelected) continue;
    LayoutElement* partner = page.linkedElement(element);
    if (partner && partner->isSelected && element.isCell) continue;
    const DoublePoint offset = offsetOf(element);
    offsetBy(element, offset);
    if (partner) offsetBy(*partner, offset);
  }
}

}  // namespace

GridLines gridColumns(const GridSettings& grid, const Paper& paper) {
  return gridLinesOf(grid, grid.horizontal, grid.origin.x, paper.pageRect.x, paper.pageRect.width);
}

GridLines gridRows(const GridSettings& grid, const Paper& paper) {
  return gridLinesOf(grid, grid.vertical, grid.origin.y, paper.pageRect.y, paper.pageRect.height);
}

std::optional<std::size_t> hitTestGuide(const Layout& layout, DoublePoint place, double point) {
  const std::vector<GuideLine>& guides = layout.page().guides;
  for (std::size_t index = 0; layout.showsGuides && index < guides.size(); ++index) {
    const double distance = (guides[index].isHorizontal ? place.y : place.x) - guides[index].position;
    if (std::abs(distance) <= snappingPoints * point) return index;
  }
  return std::nullopt;
}

DoublePoint snapOffset(const Layout& layout, const Paper& paper, const DoubleRect& bounds, double point) {
  const double reach = snappingPoints * point + samePosition;
  return {LayoutAxis(layout, paper, true).snap(bounds.x, bounds.width, reach),
          LayoutAxis(layout, paper, false).snap(bounds.y, bounds.height, reach)};
}

DoublePoint snapHandle(const Layout& layout, const Paper& paper, DoublePoint place, double point) {
  const double reach = snappingPoints * point + samePosition;
  return place + DoublePoint{LayoutAxis(layout, paper, true).snapToLines(place.x, 0, reach).value_or(0),
                             LayoutAxis(layout, paper, false).snapToLines(place.y, 0, reach).value_or(0)};
}

void jumpToNextLine(Layout& layout, const Paper& paper, ArrowKey key) {
  const DoublePoint direction = directionOf(key);
  const bool isX = direction.x != 0;
  const double sign = direction.x + direction.y;
  const LayoutAxis axis(layout, paper, isX);
  moveEachSelected(layout.page(), [&](const LayoutElement& element) {
    const DoubleRect bounds = getRotatedBounds(element);
    const double start = isX ? bounds.x : bounds.y, length = isX ? bounds.width : bounds.height;
    return axis.wayToNextStop(sign > 0 ? start + length : start, sign) * direction;
  });
}

void moveSelected(LayoutPage& page, ArrowKey key, double distance) {
  moveSelected(page, distance * directionOf(key));
}

void moveSelected(LayoutPage& page, DoublePoint offset) {
  moveEachSelected(page, [&](const LayoutElement&) { return offset; });
}
