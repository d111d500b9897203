#include "widgets/picture/draw_bitmap.h"

#include <QPen>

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
