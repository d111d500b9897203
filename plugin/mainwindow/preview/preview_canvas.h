#pragma once

#include "mainwindow/frames/frame_tool.h"
#include "mainwindow/preview/measuring_tool.h"
#include "mainwindow/preview/zoom_tools.h"
#include "widgets/picture/picture_view.h"

/// The preview in the main window. It gives the pointer to the tool that is in use, and otherwise to the
/// frames, to the zoom with Ctrl, and to the measuring points with Shift.
class PreviewCanvas : public PictureView, private PictureTool {
 public:
  explicit PreviewCanvas(MainWorkbench* workbench);

 private:
  void showPreview();
  void showTool();
  void tellRoom();
  void paintFrames(QPainter& painter, double pixelsPerPoint) const;
  /// Null while a dialog keeps the window from input.
  PreviewTool* everydayTool(const PreviewPointer& pointer) const;

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

  bool event(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;

  MainWorkbench& workbench_;
  mutable FrameTool frameTool_;
  mutable ZoomTool zoomTool_;
  mutable MeasuringTool measuringTool_;
  PreviewTool* held_ = nullptr;  ///< the everyday tool of the gesture that is under way
  int wheelTurn_ = 0;            ///< since the last step; a touchpad sends parts of a notch
};
