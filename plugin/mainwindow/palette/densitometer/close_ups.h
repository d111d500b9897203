#pragma once

#include <QImage>

#include "imaging/geometry/preview_geometry.h"
#include "settings/frame_settings.h"

class QPainter;

/// The preview as the window shows it.
struct ScreenPicture {
  QImage image;
  PreviewGeometry geometry;
};

/// The pixels around `pixel`, four times as large, with a square around the measured ones.
void drawMagnifier(QPainter& painter, QSize size, const QImage& screen, Point pixel, int radius);
/// The frame as it will be delivered: straightened, turned and mirrored.
void drawNavigator(QPainter& painter, QSize size, const ScreenPicture& screen, const FrameSettings& frame);
