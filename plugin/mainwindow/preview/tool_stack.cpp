#include "mainwindow/preview/tool_stack.h"

#include <QPainter>
#include <QPointer>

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
    overlay(painter, pixelsPerPoint);
    painter.restore();
  }
}
