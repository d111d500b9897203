#pragma once

#include <cstdint>
#include <memory>

#include "colorcorrection/mask_region.h"
#include "colorcorrection/stored_mask.h"
#include "imaging/geometry/orientation.h"
#include "imaging/geometry/preview_geometry.h"
#include "imaging/image_view.h"

// Regions of masks on their way between the store, the preview and the picture.

/// Converts from the picture's coordinates to the displayed ones and back. `bounds` is always the picture's
/// area before it is mirrored and turned.
Region orientRegion(const Region& region, const Rect& bounds, const OrientationEntry& steps);
Region unorientRegion(const Region& region, const Rect& bounds, const OrientationEntry& steps);

/// Moves and scales a region so that what lay in `from` lies in `to`; neither may be empty.
Region scaleRegionToRect(const Region& region, const Rect& from, const Rect& to);

/// The mask's region where the picture is shown or processed in `target`, as it lies after it was oriented.
Region placeStoredMask(const StoredMask& mask, const OrientationEntry& orientation, const Rect& target);

/// How masks fit the pixels that are corrected.
struct MaskPlacement {
  Rect picture;  ///< the whole picture in the coordinates of the pixels, oriented as they are
  OrientationEntry orientation{};
  int feather = 0;  ///< see `maskFeather`
};

/// The weights of a mask for those pixels. Where it touches the picture's edge it doesn't fade.
std::shared_ptr<const MaskRegion> placeMask(const StoredMask& mask, const MaskPlacement& placement);

/// The pixels of the region that touch others outside, along a row or column.
Region regionOutline(const Region& region);

/// Darkens the pixels outside a region. `position` is where the first pixel of the rows lies.
void darkenOutsideRegion(ImageView<std::uint8_t> pixels, Point position, const Region& region);
