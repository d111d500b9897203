#pragma once

#include <functional>
#include <optional>

#include "platform/geometry.h"
#include "workbench/preview_tool.h"

/// Divides the frame into tiles of the detail's size, so that it can be gone through without a gap. A click
/// chooses a tile, a drag any place. Places are pixels of the picture at its full size.
class NavigatorTool : public PreviewTool {
 public:
  NavigatorTool(const Rect& frame, std::function<void(const Rect& view)> moved)
      : frame_(frame), moved_(std::move(moved)) {}

  void setView(const Rect& view) { view_ = view; }

  void hover(const PreviewPointer& pointer) override;
  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer&) override { grip_.reset(); }
  void leave() override { hovered_.reset(); }
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  /// The last of a row or column is moved into the frame.
  Rect tileAt(QPointF place) const;

  Rect frame_, view_;
  std::function<void(const Rect&)> moved_;
  std::optional<Rect> hovered_;
  std::optional<QPointF> grip_;  ///< from the corner of the view
};
