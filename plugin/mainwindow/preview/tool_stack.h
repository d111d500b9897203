#pragma once

#include <QObject>
#include <QTimer>
#include <vector>

#include "workbench/preview_tool.h"

/// The tools that are in use on the preview, and what is painted over it.
class ToolStack : public QObject {
  Q_OBJECT
 public:
  /// Paints in preview pixels, as a tool does.
  using Overlay = std::function<void(QPainter& painter, double pixelsPerPoint)>;

  ToolStack();

  ToolScope use(PreviewTool& tool);
  /// The newest; null while the pointer does its everyday work on frames, zoom and measuring points.
  PreviewTool* current() const { return tools_.empty() ? nullptr : tools_.back(); }

  /// What belongs to the frames: outlines, markers, masks. It is painted unless the current tool hides them.
  void addOverlay(Overlay overlay) { overlays_.push_back(std::move(overlay)); }
  void paintOverlays(QPainter& painter, double pixelsPerPoint) const;
  /// An overlay calls this when it has painted a mask's outline: it is soon painted again, with the pattern
  /// of its brush moved on.
  void stepFrameAnimation();

 signals:
  /// Another tool is the current one, or something looks different.
  void changed();

 private:
  std::vector<PreviewTool*> tools_;
  std::vector<Overlay> overlays_;
  int framePhase_ = 0;
  QTimer marching_;
};
