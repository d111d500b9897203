#include "launcher/delivered_block.h"

#include <algorithm>
#include <functional>

#include "launcher/interleave_planes.h"

DeliveredBlock::DeliveredBlock(const AcquireRecord& record, const PictureFormat& format)
    : left(record.theRect.left),
      top(record.theRect.top),
      width(shortRectWidth(record.theRect)),
      rows(shortRectHeight(record.theRect)),
      firstPlane(record.loPlane),
      planes(record.hiPlane - record.loPlane + 1),
      format_(format),
      data_(static_cast<const std::byte*>(record.data)),
      isLinePlanar_(planes > 1 && format.depth >= 8 && record.colBytes == format.depth / 8) {}

bool DeliveredBlock::isInside() const {
  return left >= 0 && top >= 0 && width >= 0 && rows >= 0 && left + width <= format_.width &&
         top + rows <= format_.height && firstPlane >= 0 && planes > 0 &&
         firstPlane + planes <= format_.planes;
}

bool DeliveredBlock::needsConversion() const {
  return isLinePlanar_ || format_.isLab || format_.isCmyk;
}

void DeliveredBlock::convertRow(int y, std::span<std::byte> pixels) const {
  const auto row = bytes().subspan(std::size_t(y) * rowBytes(), rowBytes());
  if (isLinePlanar_) {
    interleaveLinePlanes(row, planes, format_.depth, pixels);
  } else {
    std::ranges::copy(row, pixels.begin());
  }
  if (format_.isLab) offsetLabChroma(pixels, firstPlane, planes, format_.depth);
  // The host's inks are 0 where there is full colour, the file's where there is none.
  if (format_.isCmyk) std::ranges::transform(pixels, pixels.begin(), std::bit_not());
}
