#pragma once

#include <functional>

#include "workbench/workbench.h"

/// Shows on the preview where a detail lies; a click or a drag moves it. Places are in inches.
class DetailPlaceTool : public PreviewTool {
 public:
  DetailPlaceTool(Workbench& workbench, std::function<void(DoublePoint middle)> move)
      : workbench_(workbench), move_(std::move(move)) {}

  void showArea(const DoubleRect& area);

  void press(const PreviewPointer& pointer) override { drag(pointer); }
  void drag(const PreviewPointer& pointer) override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  Workbench& workbench_;
  std::function<void(DoublePoint)> move_;
  DoubleRect area_;
};
