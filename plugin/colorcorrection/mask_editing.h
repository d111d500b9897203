#pragma once

#include <optional>
#include <string>

#include "colorcorrection/mask_shapes.h"

// What the user's drawing does to masks. A mask keeps the finest grid that it was ever drawn in, so editing
// it on a small preview loses nothing of what was drawn on a zoomed one.

/// Tells how masks fit the preview as the user sees it; `picture` is the whole in inches.
MaskPlacement maskPlacementAsSeen(const PreviewGeometry& preview, const DoubleRect& picture);

/// The mask that `placeStoredMask` would show as `shape`.
StoredMask maskOfShape(const Region& shape, const MaskPlacement& seen);
StoredMask addToMask(const StoredMask& mask, const StoredMask& shape);
StoredMask subtractFromMask(const StoredMask& mask, const StoredMask& shape);
/// The rest of the picture.
StoredMask invertMask(const StoredMask& mask);
/// Moves it by a way in pixels as they are seen; the mask stays inside the picture.
StoredMask moveMask(const StoredMask& mask, Point way, const MaskPlacement& seen);

/// Round dabs along a line, both ends included.
Region brushStroke(Point from, Point to, int radius);

/// The number in the name that a new mask is offered.
int nextMaskNumber(const TaggedRecordFile& store, RecordType type);
/// `wanted`, as far as a frame can hold it, with "+", "+2" and so on when another mask has the name.
std::string uniqueMaskName(const TaggedRecordFile& store, RecordType type, const std::string& wanted);
/// Gives a picture a correction mask of another one. The answer is the name that it has here: a mask of the
/// picture's own that looks otherwise keeps its name.
std::string adoptMask(TaggedRecordFile& picture, const std::string& name, const StoredMask& mask);
