#include "retouch/ui/clone/brush_picture.h"

#include "retouch/clone/brush_mask.h"

QImage brushPicture(int side, QSize brushSize, const BrushTip& tip) {
  const QSize size = brushSize.boundedTo({side, side}).expandedTo({smallestBrush, smallestBrush});
  const BrushMask mask = buildBrushMask(size.width(), size.height(), tip);
  QImage picture(side, side, QImage::Format_Grayscale8);
  picture.fill(Qt::white);
  for (int y = 0; y < mask.rows(); ++y) {
    uchar* row = picture.scanLine((side - size.height()) / 2 + y) + (side - size.width()) / 2;
    std::ranges::transform(mask.view().row(y), row, [](std::uint8_t weight) { return uchar(255 - weight); });
  }
  return picture;
}
