#include "mainwindow/frames/frame_order.h"

#include <algorithm>
#include <vector>

namespace {

struct Place {
  const FrameSettings* frame;
  int along;   ///< of its centre, in the direction in which a row or column is read
  int across;  ///< from one row or column to the next
  int thickness;
};

/// A frame belongs to the line of the one before it while their centres are less than half a frame apart.
void sortByLines(std::vector<Place>& places) {
  int thickness = 0;
  for (const Place& place : places) thickness += place.thickness;
  thickness /= int(places.size());

  std::ranges::stable_sort(places, {}, &Place::across);
  for (auto first = places.begin(); first != places.end();) {
    const auto end = std::find_if(first + 1, places.end(), [&](const Place& place) {
      return 2 * (place.across - first->across) > thickness;
    });
    std::ranges::stable_sort(first, end, {}, &Place::along);
    first = end;
  }
}

Place placeOf(const FrameSettings& frame, FrameOrder order, const PreviewGeometry& preview) {
  const Rect box = imageRectToPreviewRect(frame.scanRect(), preview, Oriented::yes);
  const auto [x, y] = rectCenter(box);
  switch (order) {
    case FrameOrder::columnsFromTop:
      return {&frame, y, x, rectWidth(box)};
    case FrameOrder::columnsFromBottom:
      return {&frame, -y, x, rectWidth(box)};
    case FrameOrder::rowsFromRight:
      return {&frame, -x, y, rectHeight(box)};
    default:
      return {&frame, x, y, rectHeight(box)};
  }
}

}  // namespace

FrameList sortFrames(const FrameList& frames, FrameOrder order, const PreviewGeometry& preview) {
  FrameList sorted(frames.rbegin(), frames.rend());
  if (order == FrameOrder::reversed || frames.empty()) return sorted;
  if (order == FrameOrder::bySize) {
    sorted.sort([](const FrameSettings& a, const FrameSettings& b) {
      return a.scanWidth * a.scanHeight > b.scanWidth * b.scanHeight;
    });
    return sorted;
  }
  std::vector<Place> places;
  for (const FrameSettings& frame : sorted) places.push_back(placeOf(frame, order, preview));
  sortByLines(places);
  FrameList lines;
  for (const Place& place : places) lines.push_back(*place.frame);
  return lines;
}
