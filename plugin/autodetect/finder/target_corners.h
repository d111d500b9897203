#pragma once

#include <cstdint>
#include <optional>

#include "imaging/geometry/quad.h"
#include "imaging/image_view.h"

// A printed target has a dark patch in each corner, on white paper. The samples are line-planar red, green
// and blue.

/// Walks from a dark pixel towards a light one; gives the last place before half of the rise. It gives
/// nothing when there is no rise, or one of the two lies outside.
std::optional<DoublePoint> findEdgeAlongLine(ImageView<const std::uint16_t> samples, DoublePoint start,
                                             DoublePoint end);

/// The corners between the outer edges of the four patches; nothing when one of these isn't found.
std::optional<Quad> refineTargetCorners(ImageView<const std::uint16_t> samples, const Quad& quad);
