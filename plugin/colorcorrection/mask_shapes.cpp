/*
 * Regions are carried between the coordinates of a stored mask, the oriented picture and the
 * pixels being corrected. The conversions work on the rectangles of a region and build a new
 * region from the results. A stored mask is first oriented within its reference area, then scaled
 * to the target, and at last its edges are pushed out to make a feathered mask. Outlines and
 * darkening work on regions already in place.
 */
#include "colorcorrection/mask_shapes.h"

#include <algorithm>

#include "imaging/parallel_rows.h"

namespace {

template <class Map>
Region mapRegion(const Region& region, const Map& map) {
  std::vector<Rect> rects = region.rects();
  std::ranges::transform(rects, rects.begin(), map);
  return Region(rects);
}

/// `distance` times `to` / `from`, rounded.
int scaled(int distance, int from, int to) {
  // The limit applies before the narrowing to int, so a huge zoom can't wrap round.
  constexpr std::int64_t farthest = 1 << 28;
  // Halves round up, on either side of zero: 5 from 10 to 3 is 40 / 20 = 2, and -5 is -20 / 20 =
  // -1. Division truncates towards zero, so a negative remainder takes one more off.
  const std::int64_t doubled = 2 * std::int64_t(distance) * to + from, divisor = 2 * std::int64_t(from);
  const std::int64_t result = doubled / divisor - (doubled % divisor < 0 ? 1 : 0);
  return int(std::clamp(result, -farthest, farthest));
}

}  // namespace

Region orientRegion(const Region& region, const Rect& bounds, const OrientationEntry& steps) {
  return mapRegion(region, [&](const Rect& rect) { return orientRect(rect, bounds, steps); });
}

Region unorientRegion(const Region& region, const Rect& bounds, const OrientationEntry& steps) {
  return mapRegion(region, [&](const Rect& rect) { return unorientRect(rect, bounds, steps); });
}

Region scaleRegionToRect(const Region& region, const Rect& from, const Rect& to) {
  const auto scaledX = [&](int x) { return to.left + scaled(x - from.left, rectWidth(from), rectWidth(to)); };
  const auto scaledY = [&](int y) { return to.top + scaled(y - from.top, rectHeight(from), rectHeight(to)); };
  return mapRegion(region, [&](const Rect& rect) {
    return Rect{scaledX(rect.left), scaledY(rect.top), scaledX(rect.right), scaledY(rect.bottom)};
  });
}

Region placeStoredMask(const StoredMask& mask, const OrientationEntry& orientation, const Rect& target) {
  // After a quarter turn the region lies in an area with width and height exchanged, and must be
  // scaled from that one.
  const Rect shown = orientation.turn ? swapRectExtent(mask.reference) : mask.reference;
  return scaleRegionToRect(orientRegion(mask.region, mask.reference, orientation), shown, target);
}

std::shared_ptr<const MaskRegion> placeMask(const StoredMask& mask, const MaskPlacement& placement) {
  const Rect &picture = placement.picture,
             beyond = insetRect(picture, -placement.feather, -placement.feather);
  // Sides on the picture's edge move out by the feather, so the nearest pixel outside is too far
  // away there to lower a weight.
  const auto reachBeyond = [&](const Rect& rect) {
    return Rect{rect.left == picture.left ? beyond.left : rect.left,
                rect.top == picture.top ? beyond.top : rect.top,
                rect.right == picture.right ? beyond.right : rect.right,
                rect.bottom == picture.bottom ? beyond.bottom : rect.bottom};
  };
  return std::make_shared<const MaskRegion>(
      mapRegion(placeStoredMask(mask, placement.orientation, picture), reachBeyond), placement.feather);
}

Region regionOutline(const Region& region) {
  // What stays after intersecting with the four shifted copies has all four neighbours inside.
  Region inner = region;
  for (const Point step : {Point{-1, 0}, Point{1, 0}, Point{0, -1}, Point{0, 1}}) {
    Region moved = region;
    moved.offset(step.x, step.y);
    inner &= moved;
  }
  return region - inner;
}

void darkenOutsideRegion(ImageView<std::uint8_t> pixels, Point position, const Region& region) {
  constexpr int darkening = 40;
  std::vector<std::uint8_t> inside(std::size_t(pixels.rows) * std::size_t(pixels.width));
  const ImageView mask(inside.data(), pixels.rows, pixels.width, 1);
  region.fillMask(mask, position);
  parallelRows(pixels.rows, [&](int y) {
    for (int x = 0; x < pixels.width; ++x) {
      if (mask.row(y)[x] != 0) continue;
      for (std::uint8_t& sample : pixels.pixel(x, y).first(3))
        sample = std::uint8_t(std::max(sample - darkening, 0));
    }
  });
}
