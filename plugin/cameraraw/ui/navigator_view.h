#pragma once

#include <QWidget>
#include <optional>

#include "cameraraw/ui/image_settings_links.h"

/// The whole picture, with a mark on the part that the preview shows. The user drags the mark.
class NavigatorView : public QWidget {
  Q_OBJECT
 public:
  void setOverview(Overview overview);
  void setVisiblePart(const DoubleRect& area);

  QSize sizeHint() const override { return {240, 150}; }
  QSize minimumSizeHint() const override { return {120, 80}; }

 signals:
  /// The centre is given in inches of the picture.
  void centreMoved(DoublePoint centre);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;

 private:
  /// It leads from pixels of the overview to the widget.
  QTransform placement() const;
  QRectF mark() const;

  Overview overview_;
  DoubleRect visible_;
  QPointF grip_;  ///< from the pointer to the middle of the mark
};
