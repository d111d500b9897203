#pragma once

#include <QTransform>
#include <functional>

#include "platform/geometry.h"
#include "workbench/preview_tool.h"

inline QRect toQRect(const Rect& rect) {
  return {rect.left, rect.top, rectWidth(rect), rectHeight(rect)};
}

/// Lets tools work in the pixels of the picture at its full size, on a view that has other pixels. Its own
/// tool always paints; a borrowed one, such as a lasso, takes the input from it.
class DetailSurface : public PreviewTool {
 public:
  /// `toView` leads from the picture's pixels to the view's; `paintOver` comes between the two tools.
  DetailSurface(PreviewTool& own, std::function<QTransform()> toView,
                std::function<void(QPainter&)> paintOver)
      : own_(own), toView_(std::move(toView)), paintOver_(std::move(paintOver)) {}

  ToolScope borrow(PreviewTool& tool);
  /// While none is borrowed, it may give the tool that held keys ask for, or one whose gesture goes on.
  using ToolOfKeys = std::function<PreviewTool*(Qt::KeyboardModifiers keys)>;
  void setToolOfKeys(ToolOfKeys toolOfKeys) {
    toolOfKeys_ = std::move(toolOfKeys);
    pressed_ = nullptr;
  }

  void hover(const PreviewPointer& pointer) override { tool().hover(inPicture(pointer)); }
  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override { pressedTool().drag(inPicture(pointer)); }
  void release(const PreviewPointer& pointer) override;
  void doubleClick(const PreviewPointer& pointer) override { tool().doubleClick(inPicture(pointer)); }
  void leave() override { own_.leave(); }
  bool cancel() override { return pressedTool().cancel(); }
  QCursor cursor(const PreviewPointer& pointer) const override {
    return tool(pointer.modifiers).cursor(inPicture(pointer));
  }
  void paint(QPainter& painter, double pixelsPerPoint) const override;
  bool showsFrames() const override { return false; }

 private:
  PreviewTool& tool(Qt::KeyboardModifiers keys = {}) const;
  PreviewTool& pressedTool() const { return pressed_ ? *pressed_ : tool(); }
  PreviewPointer inPicture(PreviewPointer pointer) const;

  PreviewTool& own_;
  PreviewTool* borrowed_ = nullptr;
  PreviewTool* pressed_ = nullptr;  ///< It keeps the button, whatever the keys do meanwhile.
  ToolOfKeys toolOfKeys_;
  std::function<QTransform()> toView_;
  std::function<void(QPainter&)> paintOver_;
};
