#include "colorcorrection/ui/masks/mask_outline.h"

#include <QImage>
#include <QPainter>

namespace {

QImage stripes() {
  QImage image(8, 8, QImage::Format_RGB32);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) image.setPixelColor(x, y, (x + y + 1) % 8 < 4 ? Qt::white : Qt::black);
  }
  return image;
}

}  // namespace

void drawMaskOutline(QPainter& painter, const StoredMask& mask, const MaskPlacement& seen) {
  const Rect& picture = seen.picture;
  const QRectF inPicture(picture.left, picture.top, rectWidth(picture), rectHeight(picture));
  const QRect onScreen = painter.deviceTransform().mapRect(inPicture).toRect();
  if (onScreen.isEmpty()) return;
  const Rect target{onScreen.left(), onScreen.top(), onScreen.right() + 1, onScreen.bottom() + 1};
  QList<QRect> pieces;
  for (const Rect& piece : regionOutline(placeStoredMask(mask, seen.orientation, target)).rects()) {
    pieces.emplace_back(piece.left, piece.top, rectWidth(piece), rectHeight(piece));
  }
  painter.save();
  painter.setTransform(painter.deviceTransform().inverted(), true);
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.setPen(Qt::NoPen);
  painter.setBrush(stripes());
  painter.drawRects(pieces);
  painter.restore();
}
