#include "widgets/picture/scaled_picture.h"

#include <QPainter>

static constexpr double squarePixelZoom = 4;

QTransform orientingTransform(QSize size, const OrientationEntry& orientation) {
  QTransform steps = QTransform::fromScale(orientation.mirrorX ? -1 : 1, orientation.mirrorY ? -1 : 1);
  if (orientation.turn) steps *= QTransform().rotate(90);
  return QImage::trueMatrix(steps, size.width(), size.height());
}

/// It makes no copy where Qt can scale the pixels as they are.
static QImage partOf(const QImage& picture, const QRect& part) {
  if (picture.depth() != 32) return picture.copy(part);
  return {picture.constScanLine(part.top()) + std::ptrdiff_t{4} * part.left(), part.width(), part.height(),
          picture.bytesPerLine(), picture.format()};
}

static QImage shrink(const QImage& picture, const QRect& source, const QTransform& orienting, QSize size) {
  QSize unturned = orienting.isRotating() ? size.transposed() : size;
  QImage part = partOf(picture, source);
  if (part.size() == unturned) return part.copy().transformed(orienting);
  return part.scaled(unturned, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).transformed(orienting);
}

static QImage enlarge(const QImage& picture, const QTransform& toPart, QSize size, bool smooth) {
  QImage enlarged(size, QImage::Format_RGB32);
  enlarged.fill(Qt::black);
  QPainter painter(&enlarged);
  painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
  painter.setTransform(toPart);
  painter.drawImage(0, 0, picture);
  return enlarged;
}

QImage scalePicturePart(const QImage& picture, const OrientationEntry& orientation, QSize whole,
                        const QRect& part) {
  QTransform orienting = orientingTransform(picture.size(), orientation);
  QSizeF seen = orienting.mapRect(QRectF(picture.rect())).size();
  double zoom = whole.width() / seen.width();
  QTransform toPart = orienting * QTransform::fromScale(zoom, whole.height() / seen.height()) *
                      QTransform::fromTranslate(-part.x(), -part.y());
  QRect source = toPart.inverted().mapRect(QRectF({}, part.size())).toRect() & picture.rect();
  if (part.isEmpty() || source.isEmpty()) return {};

  QImage scaled = zoom <= 1 ? shrink(picture, source, orienting, part.size())
                            : enlarge(picture, toPart, part.size(), zoom < squarePixelZoom);
  scaled.convertTo(QImage::Format_RGB32);
  return scaled;
}
