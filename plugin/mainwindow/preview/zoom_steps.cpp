#include "mainwindow/preview/zoom_steps.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array steps = {1, 3, 6, 12, 25, 33, 50, 66, 100, 200, 400, 800, 1000};

}  // namespace

std::optional<int> nextLargerZoom(int zoom, const ZoomRange& range) {
  const auto step = std::ranges::upper_bound(steps, zoom);
  if (step == steps.end() || *step > range.largest) return {};
  return *step;
}

std::optional<int> nextSmallerZoom(int zoom, const ZoomRange& range) {
  const auto step = std::ranges::lower_bound(steps, zoom);
  if (step == steps.begin() || *(step - 1) <= range.base) return {};
  return *(step - 1);
}

std::vector<int> zoomChoices(int zoom, const ZoomRange& range) {
  std::vector<int> choices;
  for (const int step : steps) {
    if (step > range.base && step <= range.largest) choices.push_back(step);
  }
  const auto place = std::ranges::lower_bound(choices, zoom);
  if (zoom > range.base && (place == choices.end() || *place != zoom)) choices.insert(place, zoom);
  return choices;
}
