#pragma once

#include <pixman.h>

#include <span>
#include <utility>
#include <vector>

#include "imaging/image_view.h"
#include "platform/geometry.h"

/// A set of pixels, kept as rectangles that don't overlap.
class Region {
 public:
  Region() { pixman_region32_init(&region_); }
  Region(const Rect& rect) : Region(std::span(&rect, 1)) {}
  explicit Region(std::span<const Rect> rects);

  /// The pixels whose centres a closed polygon winds around.
  static Region fromPolygon(std::span<const Point> corners);

  Region(const Region& other) : Region() { *this = other; }
  Region(Region&& other) noexcept : Region() { std::swap(region_, other.region_); }
  Region& operator=(const Region& other);
  Region& operator=(Region&& other) noexcept {
    std::swap(region_, other.region_);
    return *this;
  }
  ~Region() { pixman_region32_fini(&region_); }

  Region& operator|=(const Region& other);
  Region& operator&=(const Region& other);
  Region& operator-=(const Region& other);
  friend Region operator|(Region a, const Region& b) { return std::move(a |= b); }
  friend Region operator&(Region a, const Region& b) { return std::move(a &= b); }
  friend Region operator-(Region a, const Region& b) { return std::move(a -= b); }
  bool operator==(const Region& other) const;

  void offset(int dx, int dy) { pixman_region32_translate(&region_, dx, dy); }

  bool isEmpty() const { return !pixman_region32_not_empty(const_cast<pixman_region32_t*>(&region_)); }
  Rect bounds() const;

  /// The rectangles from top to bottom, and from left to right where they share rows.
  std::vector<Rect> rects() const;

  /// Writes `value` into a mask whose first pixel is `origin`, wherever the region covers it.
  void fillMask(ImageView<std::uint8_t> mask, Point origin, std::uint8_t value = 255) const;

 private:
  pixman_region32_t region_;
};
