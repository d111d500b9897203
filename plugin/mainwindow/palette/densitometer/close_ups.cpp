/*
 * Draws the two close-ups with a painter that the caller supplies. The magnifier enlarges a piece
 * of the screen image around one pixel without smoothing. The navigator goes from the preview's
 * pixels back to image coordinates, straightens there, and lays the result out as the frame's own
 * orientation demands. Neither keeps any state, and neither paints a background, so the caller
 * fills that first.
 */
#include "mainwindow/palette/densitometer/close_ups.h"

#include <QPainter>

#include "widgets/picture/draw_bitmap.h"
#include "workbench/preview_transform.h"

namespace {

constexpr int magnification = 4;
/// The navigator is drawn so much larger and then reduced, so that fine detail doesn't glitter.
constexpr int oversampling = 4;

}  // namespace

void drawMagnifier(QPainter& painter, QSize size, const QImage& screen, Point pixel, int radius) {
  const QPoint middle(size.width() / 2, size.height() / 2);
  // Half the larger side in source pixels, and two more so that rounding leaves no gap: 108 gives
  // 108 / 8 + 2 = 15, so 31 pixels cover 124.
  const int reach = std::max(size.width(), size.height()) / (2 * magnification) + 2;
  const QRect part = QRect(pixel.x - reach, pixel.y - reach, 2 * reach + 1, 2 * reach + 1) & screen.rect();
  // Measured from the clipped part, so the pixel stays in the middle near a border. With pixel.x =
  // 3 the part starts at 0 and the offset is -12 instead of -60.
  const QPoint offset = (part.topLeft() - QPoint(pixel.x, pixel.y)) * magnification;
  const QPoint corner = middle - QPoint(magnification, magnification) / 2;
  painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
  painter.drawImage(QRect(corner + offset, part.size() * magnification), screen, part);

  // Half the measured square, plus 1.5 to keep the outline off its pixels: radius 2 gives 2.5 * 4
  // + 1.5 = 11.5.
  const double half = (radius + 0.5) * magnification + 1.5;
  drawContrastOutline(painter, QRectF(middle - QPointF(half, half), QSizeF(2 * half, 2 * half)));
}

void drawNavigator(QPainter& painter, QSize size, const ScreenPicture& screen, const FrameSettings& frame) {
  const DoubleRect& rect = frame.frameRect;
  const OrientationEntry orientation = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
  const QSizeF upright = orientation.turn ? QSizeF(rect.height, rect.width) : QSizeF(rect.width, rect.height);
  const QSize shown = upright.scaled(size, Qt::KeepAspectRatio).toSize();
  if (screen.image.isNull() || shown.isEmpty()) return;

  QImage picture(shown * oversampling, QImage::Format_RGB32);
  // Where the screen image doesn't reach, the frame stays black.
  picture.fill(Qt::black);
  const PreviewGeometry delivered{previewArea({0, 0, picture.width(), picture.height()}, orientation), rect,
                                  false, orientation};
  const QPointF centre(rect.x + rect.width / 2, rect.y + rect.height / 2);
  // Qt applies the call written last first: the centre moves to the origin, the picture turns
  // there, and it moves back.
  const QTransform straighten = QTransform()
                                    .translate(centre.x(), centre.y())
                                    .rotateRadians(frame.rotationAngle)
                                    .translate(-centre.x(), -centre.y());
  {
    // The block ends this painter before the picture is read for scaling.
    QPainter large(&picture);
    large.setRenderHint(QPainter::SmoothPixmapTransform);
    large.setTransform(imageToPreview(screen.geometry).inverted() * straighten * imageToPreview(delivered));
    large.drawImage(0, 0, screen.image);
  }
  QRect place({}, shown);
  place.moveCenter(QRect({}, size).center());
  // Reduced to the device's own pixels, so that a display with a ratio of 2 gets the finer picture
  // instead of an enlarged one.
  const QSize pixels = shown * painter.device()->devicePixelRatioF();
  painter.drawImage(place, picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}
