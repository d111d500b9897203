#pragma once

#include <optional>
#include <vector>

// A zoom is in percent: pixels of the screen for a hundred of the picture.

struct ZoomRange {
  int base = 100;  ///< of the whole picture
  int largest = 1000;
};

std::optional<int> nextLargerZoom(int zoom, const ZoomRange& range);
/// It gives nothing when the next smaller one shows the whole picture.
std::optional<int> nextSmallerZoom(int zoom, const ZoomRange& range);
/// What the zoom button offers: the steps that enlarge the picture, and the present zoom among them.
std::vector<int> zoomChoices(int zoom, const ZoomRange& range);
