#include "widgets/picture/draw_bitmap.h"

#include <QPen>
#include <QPixmapCache>

static QImage::Format imageFormat(const Bitmap& bitmap) {
  switch (bitmap.bitsPerPixel()) {
    case 8:
      return QImage::Format_Grayscale8;
    case 24:
      return QImage::Format_RGB888;
    default:
      return QImage::Format_RGBA8888_Premultiplied;
  }
}

QImage imageOfBitmap(const Bitmap& bitmap) {
  if (bitmap.isEmpty()) return {};
  return QImage(bitmap.data(), bitmap.width(), bitmap.height(), bitmap.rowBytes(), imageFormat(bitmap));
}

QImage sharedImage(std::shared_ptr<const Bitmap> bitmap) {
  using Share = std::shared_ptr<const Bitmap>;
  if (!bitmap || bitmap->isEmpty()) return {};
  const Bitmap& pixels = *bitmap;
  auto release = [](void* share) { delete static_cast<Share*>(share); };
  return QImage(pixels.data(), pixels.width(), pixels.height(), pixels.rowBytes(), imageFormat(pixels),
                release, new Share(std::move(bitmap)));
}

/// The painter looks at four pixels for each one that it draws, which isn't enough when many become one. The
/// result is kept under a hash of the pixels, which costs a small part of what shrinking does.
static QImage shrinkForTarget(const QImage& image, QRect& source, QSize target) {
  if (target.isEmpty() || (source.width() < 2 * target.width() && source.height() < 2 * target.height()))
    return image;
  std::size_t shape = qHashMulti(0, image.width(), image.depth(), source, target);
  QString key = QString("bitmap %1").arg(qHashBits(image.constBits(), image.sizeInBytes(), shape));
  QPixmap shrunk;
  if (!QPixmapCache::find(key, &shrunk)) {
    shrunk = QPixmap::fromImage(
        image.copy(source).scaled(target, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    QPixmapCache::insert(key, shrunk);
  }
  source = shrunk.rect();
  return shrunk.toImage();
}

void drawBitmap(QPainter& painter, const Bitmap& bitmap, const Rect& source, const QRectF& target,
                const OrientationEntry& orientation, StretchQuality quality) {
  QImage image = imageOfBitmap(bitmap);
  QRect part(source.left, source.top, rectWidth(source), rectHeight(source));
  QSizeF size = orientation.turn ? target.size().transposed() : target.size();
  bool smooth = quality == StretchQuality::smooth;
  if (smooth) image = shrinkForTarget(image, part, (size * painter.device()->devicePixelRatio()).toSize());

  painter.save();
  painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
  painter.translate(target.center());
  if (orientation.turn) painter.rotate(90);
  painter.scale(orientation.mirrorX ? -1 : 1, orientation.mirrorY ? -1 : 1);
  painter.drawImage(QRectF(QPointF(-size.width() / 2, -size.height() / 2), size), image, part);
  painter.restore();
}

void alphaBlendBitmap(QPainter& painter, const Bitmap& bitmap, const QRect& rect,
                      std::optional<RgbColor> keyColor, std::uint8_t alpha) {
  Bitmap transparent = convertBitmapDepth(bitmap, 32);
  premultiplyBitmapAlpha(transparent, alpha, keyColor);
  QRect place(0, 0, bitmap.width(), bitmap.height());
  place.moveCenter(rect.center());
  painter.drawImage(place, imageOfBitmap(transparent));
}

void drawContrastOutline(QPainter& painter, const QPolygonF& outline) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.setBrush(Qt::NoBrush);
  painter.setPen(QPen(Qt::black, 0));
  painter.drawPolygon(outline);
  painter.setPen(QPen(Qt::white, 0, Qt::DashLine));
  painter.drawPolygon(outline);
  painter.restore();
}
