#pragma once

#include <QImage>
#include <QWidget>
#include <optional>

#include "settings/frames/output_size.h"

/// Pixels for the screen, and where they lie among those of the picture.
struct DetailPicture {
  QImage image;
  Point corner;
};

/// One half of a `DetailView`.
class DetailPane : public QWidget {
  Q_OBJECT
 public:
  DetailPane();

  /// `view` is the part of the picture to be seen; what `picture` lacks of it stays grey.
  void showPicture(const DetailPicture& picture, const Rect& view, int zoom);
  /// Stands in place of the picture, unless it is empty.
  void showProblem(const std::string& text);
  /// The pixels that it has room for.
  PixelSize room(int zoom) const;

  QSize sizeHint() const override { return {150, 150}; }

 signals:
  void resized();
  /// The button is down and the mouse rests.
  void held(bool isHeld);
  /// The user has pulled the picture by so many of its pixels.
  void pulled(QPoint step);

 protected:
  void paintEvent(QPaintEvent*) override;
  void resizeEvent(QResizeEvent*) override { emit resized(); }
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  DetailPicture picture_;
  Rect view_;
  int zoom_ = 1;
  QString problem_;
  std::optional<QPointF> grip_;  ///< where the mouse holds the picture
  bool isPulling_ = false;
};
