#pragma once

#include <gmock/gmock.h>

#include <cmath>
#include <ostream>

#include "print/layout/frame_geometry.h"
#include "print/layout/layout.h"

inline void PrintTo(const DoubleRect& rect, std::ostream* out) {
  *out << rect.x << ", " << rect.y << ", " << rect.width << " x " << rect.height;
}

MATCHER_P4(isRect, x, y, width, height, "") {
  return std::max({std::abs(arg.x - x), std::abs(arg.y - y), std::abs(arg.width - width),
                   std::abs(arg.height - height)}) < 0.01;
}

inline LayoutElement pictureAt(const DoubleRect& frame, double angle = 0,
                               const std::string& path = "/a.jpg") {
  return {.frame = frame, .pictureRect = frame, .angle = angle, .path = path};
}

inline LayoutElement cellAt(const DoubleRect& frame, double angle = 0) {
  return {.isCell = true, .frame = frame, .pictureRect = frame, .angle = angle};
}

/// One page whose elements have the ids from 1.
inline Layout layoutWith(std::initializer_list<LayoutElement> elements) {
  Layout layout;
  for (const LayoutElement& element : elements) appendElement(layout, 0, element);
  return layout;
}

inline std::vector<ElementId> idsOf(const LayoutPage& page) {
  std::vector<ElementId> ids;
  for (const LayoutElement& element : page.elements) ids.push_back(element.id);
  return ids;
}
