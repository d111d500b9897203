#include "tonal/frame_place.h"

#include <algorithm>

namespace {

constexpr int widestBorder = 80;  // percent

}  // namespace

FramePlace::FramePlace(const FrameSettings& frame, const PreviewGeometry& geometry, int borderPercent) {
  const double border = std::clamp(borderPercent, 0, widestBorder) / 100.0;
  const DoubleRect box = shrinkRectDouble(frame.scanRect(), border, border);
  rect = clipRectTo(imageRectToPreviewRect(box, geometry, Oriented::no), geometry.area);
  if (frame.rotationAngle == 0) return;
  const double width = frame.frameRect.width * (1 - border), height = frame.frameRect.height * (1 - border);
  const DoubleRect centred{box.x + (box.width - width) / 2, box.y + (box.height - height) / 2, width, height};
  outline = outlineOnPreview(centred, frame.rotationAngle, geometry);
}

RowSpan FramePlace::spanOfRow(int y) const {
  if (isEmpty() || y < rect.top || y >= rect.bottom) return {};
  const RowSpan span = spanInside(rect, y, outline ? &*outline : nullptr);
  return span.last > span.first ? span : RowSpan{};
}

bool showsWholeFrame(const PreviewGeometry& geometry, const FrameSettings& frame) {
  constexpr double leastShare = 0.98;
  const DoubleRect whole = frame.scanRect(), seen = intersectRectDouble(whole, geometry.shown);
  return !geometry.isZoomed || seen.width * seen.height >= leastShare * whole.width * whole.height;
}
