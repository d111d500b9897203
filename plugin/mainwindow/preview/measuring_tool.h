#pragma once

#include <optional>
#include <vector>

#include "platform/geometry.h"
#include "workbench/preview_tool.h"

class MainWorkbench;

/// Beeps when all four are set.
void addFixedMeasuringPoint(MainWorkbench& workbench, QPointF previewPosition);
void drawMeasuringPointMarkers(QPainter& painter, const MainWorkbench& workbench, double pixelsPerPoint);

/// With Shift: a click sets a measuring point, or removes the one that it hits; a drag moves it.
class MeasuringTool : public PreviewTool {
 public:
  explicit MeasuringTool(MainWorkbench& workbench) : workbench_(workbench) {}

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;

 private:
  struct Held {
    std::size_t index;
    QPointF start;
    std::vector<DoublePoint> before;
    bool isDragged = false;
  };

  MainWorkbench& workbench_;
  std::optional<Held> held_;
};
