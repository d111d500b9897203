#pragma once

#include <optional>

#include "workbench/preview_tool.h"

class MainWorkbench;

/// With Ctrl: a click zooms in by a step, a drag into its rectangle. Shift as well zooms out, Alt shows all.
class ZoomTool : public PreviewTool {
 public:
  explicit ZoomTool(MainWorkbench& workbench) : workbench_(workbench) {}

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  MainWorkbench& workbench_;
  std::optional<QPointF> start_, end_;
};

/// Shows under the pointer what a chosen zoom would take in, until a click zooms there.
class ZoomPlacer : public PreviewTool {
 public:
  explicit ZoomPlacer(MainWorkbench& workbench) : workbench_(workbench) {}
  void begin(int percent);

  void hover(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  MainWorkbench& workbench_;
  int percent_ = 0;
  QPointF position_;
  ToolScope scope_;
};
