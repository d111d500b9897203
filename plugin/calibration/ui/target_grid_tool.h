#pragma once

#include <optional>

#include "calibration/it8_reference.h"
#include "imaging/geometry/quad.h"
#include "workbench/workbench.h"

/// The grid of a calibration target on the preview: the frame's `it8Corners`, which the user drags one by one
/// or all together. The frame follows it.
class TargetGridTool : public PreviewTool {
 public:
  explicit TargetGridTool(Workbench& workbench) : workbench_(workbench) {}

  TargetKind kind() const { return kind_; }
  void setKind(TargetKind kind);
  /// Lays the grid on the frame, the way round that the user sees the picture.
  void fitToFrame();
  /// Keeps a grid that the preview shows whole; any other is laid on the frame.
  void bringIntoView();

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;
  bool showsFrames() const override { return false; }

 private:
  struct Drag {
    std::optional<int> corner;  ///< nothing for the whole grid
    DoublePoint start;
    Quad from, now;  ///< preview pixels
  };

  const PreviewGeometry& geometry() const { return workbench_.preview().geometry; }
  Quad shownCorners() const;
  std::optional<Drag> grabAt(const PreviewPointer& pointer) const;
  void place(const Quad& corners);

  Workbench& workbench_;
  TargetKind kind_ = TargetKind::it8;
  std::optional<Drag> drag_;
};
