#pragma once

#include <QImage>
#include <QPainter>
#include <memory>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"

/// The pixels of `bitmap`, which must live as long as the image; nothing is copied.
QImage imageOfBitmap(const Bitmap& bitmap);

/// The same for a bitmap that the image keeps alive.
QImage sharedImage(std::shared_ptr<const Bitmap> bitmap);

/// Draws a part of the bitmap into `target`, mirrored and turned as the user has set it.
void drawBitmap(QPainter& painter, const Bitmap& bitmap, const Rect& source, const QRectF& target,
                const OrientationEntry& orientation = {}, StretchQuality quality = StretchQuality::smooth);

/// Draws the bitmap in its own size in the middle of `rect`, as opaque as `alpha` (0 to 255) says. Pixels of
/// the key colour stay transparent.
void alphaBlendBitmap(QPainter& painter, const Bitmap& bitmap, const QRect& rect,
                      std::optional<RgbColor> keyColor, std::uint8_t alpha = 255);

/// A line that can be seen on every picture.
void drawContrastOutline(QPainter& painter, const QPolygonF& outline);
