#pragma once

#include <QImage>

#include "imaging/geometry/orientation.h"

/// The `part` of a picture that is mirrored, turned and scaled to `whole`, in the format that the screen
/// takes fastest. Shrinking averages; from four times its size on, pixels are shown as squares.
QImage scalePicturePart(const QImage& picture, const OrientationEntry& orientation, QSize whole,
                        const QRect& part);

/// It leads from the pixels of a picture of this size to those that the user sees.
QTransform orientingTransform(QSize size, const OrientationEntry& orientation);
