#pragma once

#include <QImage>
#include <QTransform>
#include <QWidget>
#include <functional>
#include <optional>

#include "imaging/geometry/orientation.h"
#include "widgets/picture/picture_tool.h"

/// Shows a picture in its own shape on a neutral ground: `control<PictureView>(id)`. The wheel zooms; the
/// middle button pans, as does the left one with the space bar or without a tool. Places are in pixels of the
/// picture as the user sees it. To have it take input under a modal dialog, see `keepOpenUnderDialogs`.
class PictureView : public QWidget {
  Q_OBJECT
 public:
  using Overlay = std::function<void(QPainter& painter, double pixelsPerPoint)>;

  explicit PictureView(QSize smallest = {160, 120});

  /// The image must own its pixels (see `sharedImage`). One of the size before keeps zoom and place.
  void setPicture(const QImage& picture, const OrientationEntry& orientation = {});
  QSize pictureSize() const;

  /// Painted over the picture and under the tool, as a tool paints. Call `update()` when it has changed.
  void setOverlay(Overlay paint);
  /// The tool must stay until another one, or null, is set. A drag that is under way ends without a word.
  void setTool(PictureTool* tool);

  /// Pixels of the screen for one of the picture.
  double zoom() const;
  bool isFitted() const { return !zoom_; }
  /// `fixed` is the place in the picture that stays where it is; without it, the middle of the view.
  void setZoom(double zoom, std::optional<QPointF> fixed = {});
  void zoomToFit();
  void centreOn(QPointF place);
  /// Tells whether the user may zoom and pan; true at first.
  void setZoomable(bool zoomable) { isZoomable_ = zoomable; }
  /// Points that stay free around a fitted picture.
  void setMargin(int margin);
  void setGround(const QColor& color);

  QTransform pictureToView() const;

 signals:
  /// Zoom, place or size.
  void viewChanged();
  void pointerMoved(QPointF place);
  void pointerLeft();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void enterEvent(QEnterEvent* event) override;
  void leaveEvent(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  /// Tells whether the space bar is for the hand that moves the picture, whatever has the keyboard.
  virtual bool takesSpaceBar() const { return isZoomable_ && !isFitted(); }

 private:
  double fittingZoom() const;
  /// Where the whole picture lies, in pixels of the screen from the corner of the view.
  QRect placeOnScreen() const;
  QSize sizeOnScreen() const;
  void changeView();
  PicturePointer pointer(Qt::MouseButton button = Qt::NoButton) const;
  void followPointer(const QMouseEvent& event);
  void showToolState();
  bool offerKey(const QKeyEvent& key, const QWidget& receiver);

  QImage picture_;
  OrientationEntry orientation_;
  Overlay overlay_;
  PictureTool* tool_ = nullptr;

  std::optional<double> zoom_;
  QPointF centre_;  ///< the place in the middle of the view, while it is zoomed
  bool isZoomable_ = true;
  int margin_ = 0;
  QColor ground_;

  QImage scaled_;  ///< what is seen, as the screen gets it
  QRect scaledPlace_, scaledPart_;

  QPointF mouse_;
  Qt::KeyboardModifiers modifiers_;
  Qt::MouseButton held_ = Qt::NoButton;  ///< of the tool's drag
  bool isPanning_ = false;
};
