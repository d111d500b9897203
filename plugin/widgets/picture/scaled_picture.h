#pragma once

#include <QImage>
#include <cstdint>
#include <functional>

#include "imaging/geometry/orientation.h"
#include "imaging/image_view.h"

/// The `part` of a picture that is mirrored, turned and scaled to `whole`, in the format that the screen
/// takes fastest. Shrinking averages; from four times its size on, pixels are shown as squares. `convert`, if
/// there is one, gets the result as red, green, blue and a fourth byte.
QImage scalePicturePart(const QImage& picture, const OrientationEntry& orientation, QSize whole,
                        const QRect& part, const std::function<void(ImageView<std::uint8_t>)>& convert = {});

/// From the pixels of a picture of this size to those that the user sees.
QTransform orientingTransform(QSize size, const OrientationEntry& orientation);
