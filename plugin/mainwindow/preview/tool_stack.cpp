#include "mainwindow/preview/tool_stack.h"

#include <QPainter>
#include <QPointer>

namespace {

constexpr std::chrono::milliseconds marchingStep{100};
constexpr int phases = 8;

}  // namespace

ToolStack::ToolStack() {
  marching_.setSingleShot(true);
  marching_.callOnTimeout(this, [this] {
    framePhase_ = (framePhase_ + 1) % phases;
    emit changed();
  });
}

void ToolStack::stepFrameAnimation() {
  if (!marching_.isActive()) marching_.start(marchingStep);
}

ToolScope ToolStack::use(PreviewTool& tool) {
  tools_.push_back(&tool);
  emit changed();
  return ToolScope([stack = QPointer(this), &tool] {
    if (!stack) return;
    if (const auto found = std::ranges::find(stack->tools_, &tool); found != stack->tools_.end()) {
      stack->tools_.erase(found);
    }
    emit stack->changed();
  });
}

void ToolStack::paintOverlays(QPainter& painter, double pixelsPerPoint) const {
  if (current() && !current()->showsFrames()) return;
  for (const Overlay& overlay : overlays_) {
    painter.save();
    painter.setBrushOrigin(framePhase_, 0);
    overlay(painter, pixelsPerPoint);
    painter.restore();
  }
}
