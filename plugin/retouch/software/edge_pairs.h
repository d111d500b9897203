#pragma once

#include <cstdint>

#include "retouch/defect_map.h"
#include "settings/frame_settings.h"

/// What a thin line looks like in a profile across it: a steep edge and, close behind, an opposite one.
struct EdgePairSearch {
  Point step;            ///< from one place of a profile to the next
  int maximumWidth = 1;  ///< steps between the steepest places of the two edges
  int threshold = 0;     ///< only differences above it are edges
  DefectType type = DefectType::all;
};

/// Marks what lies between such edges as defect, along all profiles through `area` of `levels`.
void findEdgePairs(ImageView<const std::int32_t> levels, const Rect& area, const EdgePairSearch& search,
                   ImageView<DefectCode> map);

/// The steps beyond which nothing matters to a mark, for a threshold in levels of 255. An edge ends when the
/// range of the samples is used up.
constexpr int edgePairReach(int maximumWidth, int threshold) {
  return maximumWidth + 256 / threshold + 2;
}
