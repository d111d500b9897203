/*
 * Builds and changes masks, each a region together with the grid that its pixels are counted in.
 * `maskOfShape` brings a drawn shape from the preview into the upright grid of the whole picture,
 * and the operations on two masks first bring both into the finer of their grids. `brushStroke`
 * supplies shapes in preview pixels. The remaining functions find names that are free in a store,
 * and `adoptMask` uses them to copy a mask into another picture.
 */
#include "colorcorrection/mask_editing.h"

#include <algorithm>
#include <cmath>

#include "platform/record_text.h"

namespace {

constexpr std::size_t nameBytes = 64;

// An equal grid skips the scaling, so the region stays exact.
Region regionIn(const StoredMask& mask, const Rect& grid) {
  return mask.reference == grid ? mask.region : scaleRegionToRect(mask.region, mask.reference, grid);
}

// Only widths are compared; with equal ones the grid of `a` wins.
Rect finerGrid(const StoredMask& a, const StoredMask& b) {
  return rectWidth(a.reference) >= rectWidth(b.reference) ? a.reference : b.reference;
}

// The field ends with a zero, so at most `bytes` - 1 characters remain.
std::string cutName(const std::string& name, std::size_t bytes) {
  char field[nameBytes];
  textToField(name, std::span(field).first(bytes));
  return field;
}

}  // namespace

MaskPlacement maskPlacementAsSeen(const PreviewGeometry& preview, const DoubleRect& picture) {
  return {imageRectToPreviewRect(picture, preview, Oriented::yes), preview.orientation};
}

StoredMask maskOfShape(const Region& shape, const MaskPlacement& seen) {
  const Rect reference =
      previewArea(offsetRect(seen.picture, -seen.picture.left, -seen.picture.top), seen.orientation);
  // Clipping comes first, while shape and picture share preview coordinates. Then the picture's
  // corner moves to 0, 0, which is where `reference` begins.
  Region inside = shape & Region(seen.picture);
  inside.offset(-seen.picture.left, -seen.picture.top);
  return {reference, unorientRegion(inside, reference, seen.orientation)};
}

StoredMask addToMask(const StoredMask& mask, const StoredMask& shape) {
  const Rect grid = finerGrid(mask, shape);
  return {grid, regionIn(mask, grid) | regionIn(shape, grid)};
}

StoredMask subtractFromMask(const StoredMask& mask, const StoredMask& shape) {
  const Rect grid = finerGrid(mask, shape);
  return {grid, regionIn(mask, grid) - regionIn(shape, grid)};
}

// The grid stays, so inverting twice gives the same mask back.
StoredMask invertMask(const StoredMask& mask) {
  return {mask.reference, Region(mask.reference) - mask.region};
}

StoredMask moveMask(const StoredMask& mask, Point way, const MaskPlacement& seen) {
  // An empty shape serves only to get the grid that the present view would draw in.
  const StoredMask nothing = maskOfShape({}, seen);
  const Rect grid = finerGrid(mask, nothing), &view = nothing.reference;
  // Start and end of the way are both turned back, and their difference is the way in the upright
  // picture. Turning `way` alone would add the shift that comes with a rotated or mirrored origin.
  const Point from = unorientPoint({}, view, seen.orientation),
              to = unorientPoint(way, view, seen.orientation);
  // A way of 7 pixels in a view 800 wide is 14 in a grid 1600 wide.
  const auto dx = int(std::lround(double(to.x - from.x) * rectWidth(grid) / rectWidth(view)));
  const auto dy = int(std::lround(double(to.y - from.y) * rectHeight(grid) / rectHeight(view)));
  Region region = regionIn(mask, grid);
  // The bounds are held inside the grid first, and the region then follows by the way that they
  // really went, so nothing is cut off at the edge.
  const Rect bounds = region.bounds(), moved = moveRectInside(offsetRect(bounds, dx, dy), grid);
  region.offset(moved.left - bounds.left, moved.top - bounds.top);
  return {grid, std::move(region)};
}

Region brushStroke(Point from, Point to, int radius) {
  // One step per pixel of the longer axis leaves no gaps, and at least 1 avoids a division by zero
  // when both ends are equal.
  const int dx = to.x - from.x, dy = to.y - from.y, steps = std::max({std::abs(dx), std::abs(dy), 1});
  // The stroke has no hollows, so each of its rows is one run.
  const int top = std::min(from.y, to.y) - radius;
  std::vector<Rect> runs(std::size_t(std::abs(dy) + 2 * radius));
  for (int step = 0; step <= steps; ++step) {
    const Point dab{from.x + step * dx / steps, from.y + step * dy / steps};
    for (int row = -radius; row < radius; ++row) {
      const int reach = int(std::sqrt(radius * radius - row * row)), y = dab.y + row;
      // The right edge is exclusive and limited to `radius`, which makes a dab 2 * `radius` wide.
      // With radius 4, row 0 runs from -4 to 4 and row 3, whose reach is 2, from -2 to 3.
      const int left = dab.x - reach, right = dab.x + std::min(reach + 1, radius);
      Rect& run = runs[std::size_t(y - top)];
      // A run that no dab has touched is still an empty rectangle, whose zeros mustn't enter the
      // minimum and maximum.
      const bool isFirst = run.top == run.bottom;
      run = {isFirst ? left : std::min(run.left, left), y, isFirst ? right : std::max(run.right, right),
             y + 1};
    }
  }
  return Region(runs);
}

int nextMaskNumber(const TaggedRecordFile& store, RecordType type) {
  // 0 means that no number up to 32767 is free.
  return store.findFreeRecordId(type, 1, std::numeric_limits<std::int16_t>::max()).value_or(0);
}

std::string uniqueMaskName(const TaggedRecordFile& store, RecordType type, const std::string& wanted) {
  std::string name = cutName(wanted, nameBytes);
  for (int number = 1; store.findRecordByName(type, name); ++number) {
    const std::string end = number == 1 ? "+" : '+' + std::to_string(number);
    // Each try cuts `wanted` afresh, so endings don't pile up, and makes room for its own: 70
    // letters become 62 and "+".
    name = cutName(wanted, nameBytes - end.size()) + end;
  }
  return name;
}

std::string adoptMask(TaggedRecordFile& picture, const std::string& name, const StoredMask& mask) {
  const auto isHere = [&](const std::string& own) {
    return readStoredMask(picture, correctionMaskType, own) == mask;
  };
  if (isHere(name)) return name;
  // The same mask may be here under another name; using that one avoids a second copy.
  for (const std::int32_t id : picture.recordIds(correctionMaskType))
    if (const std::string own = picture.getRecordName(correctionMaskType, id); isHere(own)) return own;
  std::string free = uniqueMaskName(picture, correctionMaskType, name);
  saveStoredMask(picture, correctionMaskType, free, mask);
  return free;
}
