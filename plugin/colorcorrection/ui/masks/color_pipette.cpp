#include "colorcorrection/ui/masks/color_pipette.h"

#include "widgets/look/artwork.h"
#include "workbench/preview_transform.h"

namespace {

constexpr int pipetteCursor = 264;

}  // namespace

MaskTool* ColorPipette::maskTool(Qt::KeyboardModifiers modifiers) const {
  return masks_ ? masks_->lendTool(modifiers) : nullptr;
}

void ColorPipette::hover(const PreviewPointer& pointer) {
  if (MaskTool* tool = maskTool()) tool->hover(pointer);
}

void ColorPipette::press(const PreviewPointer& pointer) {
  if (MaskTool* tool = maskTool(pointer.modifiers)) return tool->press(pointer);
  if (pointer.button != Qt::LeftButton) return;
  pick_(previewPixelAt(pointer.position), pointer.modifiers);
}

void ColorPipette::drag(const PreviewPointer& pointer) {
  if (MaskTool* tool = maskTool()) tool->drag(pointer);
}

void ColorPipette::release(const PreviewPointer& pointer) {
  if (MaskTool* tool = maskTool(pointer.modifiers)) tool->release(pointer);
}

void ColorPipette::doubleClick(const PreviewPointer& pointer) {
  if (MaskTool* tool = maskTool()) tool->doubleClick(pointer);
}

bool ColorPipette::cancel() {
  MaskTool* tool = maskTool();
  return tool && tool->cancel();
}

QCursor ColorPipette::cursor(const PreviewPointer& pointer) const {
  const MaskTool* tool = maskTool(pointer.modifiers);
  return tool ? tool->cursor(pointer) : artworkCursor(pipetteCursor);
}

void ColorPipette::paint(QPainter& painter, double pixelsPerPoint) const {
  if (const MaskTool* tool = maskTool()) tool->paint(painter, pixelsPerPoint);
}
