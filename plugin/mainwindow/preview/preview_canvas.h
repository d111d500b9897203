#pragma once

#include "mainwindow/frames/frame_tool.h"
#include "mainwindow/preview/measuring_tool.h"
#include "mainwindow/preview/zoom_tools.h"
#include "widgets/picture/picture_view.h"

/// The preview in the main window. It gives the pointer to the tool that is in use, and otherwise to the
/// frames, to the zoom with Ctrl, and to the measuring points with Shift. While it is zoomed in, a hand moves
/// the picture.
class PreviewCanvas : public PictureView, private PictureTool {
 public:
  explicit PreviewCanvas(MainWorkbench* workbench);

 private:
  void showPreview();
  void showTool();
  void tellRoom();
  void paintFrames(QPainter& painter, double pixelsPerPoint) const;
  /// The result is null while a dialog keeps the window from input.
  PreviewTool* everydayTool(const PreviewPointer& pointer) const;

  PreviewPointer pointerAt(QPointF place, Qt::KeyboardModifiers modifiers = {}) const;
  bool letsPreviewMove() const;
  /// Tells whether a press with this button takes hold of the picture.
  bool takesPicture(const PreviewPointer& pointer, Qt::MouseButton button) const;

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

  bool event(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  bool takesSpaceBar() const override;

  /// Where the hand took hold of the picture.
  struct Grip {
    QTransform viewToImage;
    QPointF start;
    DoublePoint centre;  ///< of what was shown
  };

  MainWorkbench& workbench_;
  std::optional<Grip> grip_;
  mutable FrameTool frameTool_;
  mutable ZoomTool zoomTool_;
  mutable MeasuringTool measuringTool_;
  PreviewTool* held_ = nullptr;  ///< the everyday tool of the gesture that is under way
  bool leavesField_ = false;     ///< Something else has had the keyboard since the last press.
  int wheelTurn_ = 0;            ///< since the last step; a touchpad sends parts of a notch
};
