/*
 * Keeps a set of pixels as a pixman region and offers it as rectangles, set operations and a mask.
 * Polygons are cut into one-row spans, which the constructor joins into a region. The operations
 * change the region in place, and a failure reported by pixman becomes `std::bad_alloc`.
 * Rectangles are half-open: right and bottom lie just outside.
 */
#include "imaging/geometry/region.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <new>

namespace {

// pixman takes its arguments as variable even where it only reads them.
pixman_region32_t* readable(const pixman_region32_t& region) {
  return const_cast<pixman_region32_t*>(&region);
}

void require(pixman_bool_t done) {
  if (!done) throw std::bad_alloc();
}

struct Crossing {
  double x;
  // 1 for an edge that runs downwards, -1 for one that runs upwards.
  int direction;
};

}  // namespace

Region::Region(std::span<const Rect> rects) {
  std::vector<pixman_box32_t> boxes;
  for (const Rect& rect : rects) {
    // Empty and inverted rectangles are dropped, so `fromPolygon` may pass spans without width.
    if (rect.left < rect.right && rect.top < rect.bottom) {
      boxes.push_back({rect.left, rect.top, rect.right, rect.bottom});
    }
  }
  require(pixman_region32_init_rects(&region_, boxes.data(), int(boxes.size())));
}

Region Region::fromPolygon(std::span<const Point> corners) {
  std::map<int, std::vector<Crossing>> rows;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    Point a = corners[i], b = corners[(i + 1) % corners.size()];
    // Taken before the swap, which puts the upper end first and loses the direction.
    const int direction = a.y < b.y ? 1 : -1;
    if (a.y > b.y) std::swap(a, b);
    // The lower end is left out, so a corner shared by two edges is not counted twice in a row. A
    // level edge adds nothing and never reaches the division.
    for (int y = a.y; y < b.y; ++y) {
      rows[y].push_back({a.x + (y + 0.5 - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y), direction});
    }
  }
  std::vector<Rect> spans;
  for (auto& [y, crossings] : rows) {
    std::ranges::sort(crossings, {}, &Crossing::x);
    int winding = 0;
    for (std::size_t i = 0; i + 1 < crossings.size(); ++i) {
      winding += crossings[i].direction;
      // Zero is outside; parts that the outline circles twice in the same direction stay filled.
      if (winding == 0) continue;
      spans.push_back(
          {int(std::ceil(crossings[i].x - 0.5)), y, int(std::ceil(crossings[i + 1].x - 0.5)), y + 1});
    }
  }
  return Region(spans);
}

Region& Region::operator=(const Region& other) {
  require(pixman_region32_copy(&region_, readable(other.region_)));
  return *this;
}

Region& Region::operator|=(const Region& other) {
  require(pixman_region32_union(&region_, &region_, readable(other.region_)));
  return *this;
}

Region& Region::operator&=(const Region& other) {
  require(pixman_region32_intersect(&region_, &region_, readable(other.region_)));
  return *this;
}

Region& Region::operator-=(const Region& other) {
  require(pixman_region32_subtract(&region_, &region_, readable(other.region_)));
  return *this;
}

bool Region::operator==(const Region& other) const {
  // pixman remembers where an empty region was.
  if (isEmpty() || other.isEmpty()) return isEmpty() == other.isEmpty();
  return pixman_region32_equal(readable(region_), readable(other.region_));
}

Rect Region::bounds() const {
  const pixman_box32_t& box = *pixman_region32_extents(readable(region_));
  return {box.x1, box.y1, box.x2, box.y2};
}

std::vector<Rect> Region::rects() const {
  int count = 0;
  const pixman_box32_t* boxes = pixman_region32_rectangles(readable(region_), &count);
  std::vector<Rect> result;
  for (const pixman_box32_t& box : std::span(boxes, std::size_t(count))) {
    // Copied, because the boxes belong to the region and may change with it.
    result.push_back({box.x1, box.y1, box.x2, box.y2});
  }
  return result;
}

void Region::fillMask(ImageView<std::uint8_t> mask, Point origin, std::uint8_t value) const {
  for (const Rect& rect : rects()) {
    // `origin` is the region's position of the mask's first pixel: with origin (10, 5), pixel (12,
    // 5) is written at (2, 0).
    const Rect inMask = clipRectTo(offsetRect(rect, -origin.x, -origin.y), {0, 0, mask.width, mask.rows});
    // The test of the width skips rectangles that clipping has left without columns.
    for (int y = inMask.top; y < inMask.bottom && inMask.left < inMask.right; ++y) {
      std::fill_n(mask.row(y).begin() + inMask.left, rectWidth(inMask), value);
    }
  }
}
