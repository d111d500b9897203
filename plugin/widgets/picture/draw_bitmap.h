#pragma once

#include <QImage>
#include <QPainter>
#include <memory>

#include "imaging/bitmap.h"

/// The pixels of `bitmap`, which must live as long as the image; nothing is copied.
QImage imageOfBitmap(const Bitmap& bitmap);

/// The same for a bitmap that the image keeps alive.
QImage sharedImage(std::shared_ptr<const Bitmap> bitmap);

/// A line that can be seen on every picture.
void drawContrastOutline(QPainter& painter, const QPolygonF& outline);
