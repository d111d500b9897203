#include "mainwindow/preview/preview_canvas.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>
#include <cmath>

#include "mainwindow/frames/frame_drag.h"
#include "mainwindow/frames/frame_painting.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/preview/tool_stack.h"
#include "platform/string_table.h"
#include "widgets/input/held_keys.h"
#include "widgets/input/modal_scope.h"
#include "widgets/literal_text.h"
#include "widgets/picture/draw_bitmap.h"
#include "workbench/preview_transform.h"

namespace {

/// Points around the picture, so that a frame at its edge can be taken.
constexpr int margin = 14;

/// Ctrl with Shift doesn't stand for Alt here: it zooms out.
PreviewPointer withRealKeys(PreviewPointer pointer) {
  if (isKeyOrButtonDown(Qt::Key_Control) && isKeyOrButtonDown(Qt::Key_Shift)) {
    pointer.modifiers = Qt::ControlModifier | Qt::ShiftModifier;
  }
  return pointer;
}

}  // namespace

PreviewCanvas::PreviewCanvas(MainWorkbench* workbench)
    : PictureView({320, 240}),
      workbench_(*workbench),
      frameTool_(workbench_),
      zoomTool_(workbench_),
      measuringTool_(workbench_) {
  setZoomable(false);
  setMargin(margin);
  setAcceptDrops(true);
  keepOpenUnderDialogs(*this, true);

  ToolStack& tools = workbench_.tools();
  tools.addOverlay(
      [this](QPainter& painter, double pixelsPerPoint) { paintFrames(painter, pixelsPerPoint); });
  setOverlay([this](QPainter& painter, double pixelsPerPoint) {
    workbench_.tools().paintOverlays(painter, pixelsPerPoint);
  });
  connect(&tools, &ToolStack::changed, this, &PreviewCanvas::showTool);
  connect(workbench, &Workbench::previewChanged, this, &PreviewCanvas::showPreview);
  connect(this, &PictureView::pointerLeft, workbench, &MainWorkbench::pointerLeft);
  connect(this, &PictureView::pointerMoved, workbench, [workbench](QPointF place) {
    emit workbench->pointerMoved({int(std::floor(place.x())), int(std::floor(place.y()))});
  });
  showTool();
}

void PreviewCanvas::showPreview() {
  const RenderedPreview& rendered = workbench_.feed().rendered();
  if (!rendered.screen) held_ = nullptr;
  setPicture(rendered.screen ? sharedImage(rendered.screen) : QImage());
  // One that was made for this room is shown pixel for pixel; another is stretched until that one is there.
  if (rendered.screen && rendered.pictures.geometry.area == workbench_.zoom().geometry().area) setZoom(1);
}

void PreviewCanvas::showTool() {
  PictureTool* borrowed = workbench_.tools().current();
  setTool(borrowed ? borrowed : this);
}

void PreviewCanvas::tellRoom() {
  const QSizeF room = QSizeF(size() - QSize(2 * margin, 2 * margin)) * devicePixelRatio();
  workbench_.zoom().setRoom({int(room.width()), int(room.height())});
}

void PreviewCanvas::paintFrames(QPainter& painter, double pixelsPerPoint) const {
  const PreviewGeometry& geometry = workbench_.preview().geometry;
  const double rim = margin * pixelsPerPoint / 2;
  painter.setClipRect(seenRect(geometry).adjusted(-rim, -rim, rim, rim));
  const std::uint32_t color = workbench_.preferences().Internal_frameColor;
  drawFrameShapes(painter, workbench_.frames(), geometry,
                  QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF), pixelsPerPoint);
  drawFrameMarkers(painter, workbench_.frame(), workbench_.pictureRect(), geometry, pixelsPerPoint);
  drawMeasuringPointMarkers(painter, workbench_, pixelsPerPoint);
}

PreviewTool* PreviewCanvas::everydayTool(const PreviewPointer& pointer) const {
  if (workbench_.preview().isEmpty() || !takesInput(*window())) return nullptr;
  if (pointer.modifiers.testFlag(Qt::ControlModifier)) return &zoomTool_;
  if (pointer.modifiers.testFlag(Qt::ShiftModifier)) return &measuringTool_;
  return &frameTool_;
}

void PreviewCanvas::press(const PreviewPointer& pointer) {
  held_ = pointer.button == Qt::LeftButton ? everydayTool(withRealKeys(pointer)) : nullptr;
  if (held_) held_->press(withRealKeys(pointer));
}

void PreviewCanvas::drag(const PreviewPointer& pointer) {
  if (!held_) return;
  const QPoint place = mapToGlobal(pictureToView().map(pointer.position)).toPoint();
  if (frameTool_.isMoving() && isOutsideForDrag(*window(), place)) {
    cancel();
    return dragFrameOut(workbench_, *this);
  }
  held_->drag(withRealKeys(pointer));
}

void PreviewCanvas::release(const PreviewPointer& pointer) {
  if (PreviewTool* tool = std::exchange(held_, nullptr)) tool->release(withRealKeys(pointer));
}

bool PreviewCanvas::cancel() {
  PreviewTool* tool = std::exchange(held_, nullptr);
  return tool && tool->cancel();
}

QCursor PreviewCanvas::cursor(const PreviewPointer& pointer) const {
  const PreviewPointer real = withRealKeys(pointer);
  const PreviewTool* tool = held_ ? held_ : everydayTool(real);
  return tool ? tool->cursor(real) : Qt::ArrowCursor;
}

void PreviewCanvas::paint(QPainter& painter, double pixelsPerPoint) const {
  if (held_) held_->paint(painter, pixelsPerPoint);
}

bool PreviewCanvas::event(QEvent* event) {
  if (event->type() == QEvent::ScreenChangeInternal) {
    workbench_.chooseMonitorProfile();
    tellRoom();
  }
  return PictureView::event(event);
}

void PreviewCanvas::resizeEvent(QResizeEvent* event) {
  PictureView::resizeEvent(event);
  zoomToFit();
  tellRoom();
}

void PreviewCanvas::mouseDoubleClickEvent(QMouseEvent* event) {
  workbench_.tools().current() ? PictureView::mouseDoubleClickEvent(event) : mousePressEvent(event);
}

void PreviewCanvas::wheelEvent(QWheelEvent* event) {
  if (workbench_.preview().isEmpty() || event->buttons() || !takesInput(*window())) return;
  wheelTurn_ += event->angleDelta().y();
  if (std::abs(wheelTurn_) < QWheelEvent::DefaultDeltasPerStep) return;
  const QPointF position = pictureToView().inverted().map(event->position());
  workbench_.zoom().stepAround(toImage(position, workbench_.preview().geometry),
                               std::exchange(wheelTurn_, 0) > 0);
}

void PreviewCanvas::contextMenuEvent(QContextMenuEvent* event) {
  if (workbench_.tools().current() || held_ || !takesInput(*window())) return;
  QMenu menu(this);
  const PreviewPointer pointer{pictureToView().inverted().map(QPointF(event->pos())),
                               devicePixelRatio() / zoom()};
  if (const int text = workbench_.preview().isEmpty() ? 0 : frameTool_.copyText(pointer)) {
    menu.addAction(literalText(stringText(text)), this, [this, pointer] { frameTool_.copyTo(pointer); });
  }
  workbench_.commands().fillMenu(command::previewMenu, menu);
  menu.exec(event->globalPos());
}

void PreviewCanvas::dragEnterEvent(QDragEnterEvent* event) {
  if (takesInput(*window()) && canDropOnPreview(workbench_, *event->mimeData()))
    event->acceptProposedAction();
}

void PreviewCanvas::dropEvent(QDropEvent* event) {
  if (event->source() == this) return;  // it has come back
  dropOnPreview(workbench_, *event->mimeData(), pictureToView().inverted().map(event->position()));
  event->setDropAction(Qt::CopyAction);
  event->accept();
}
