#pragma once

#include <QImage>
#include <QTransform>
#include <functional>

/// What a gesture has drawn so far, on a transparent sheet over the picture. Only what has changed is drawn
/// again, so the pointer is followed equally fast however long the gesture gets.
class GestureTrail {
 public:
  /// Must draw at least what lies in `area`. Both count in pixels of the picture.
  using Draw = std::function<void(QPainter& painter, const QRectF& area)>;

  void noteChange(const QRectF& area) { changed_ |= area; }
  void paint(QPainter& painter, const Draw& draw);

 private:
  QImage sheet_;
  QTransform view_;  ///< that the sheet was drawn in
  QRectF changed_;
};
