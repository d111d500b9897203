#include "mainwindow/frames/frame_tool.h"

#include <cmath>

#include "document/frame_iptc.h"
#include "mainwindow/frames/copy_settings.h"
#include "mainwindow/frames/frame_edits.h"
#include "mainwindow/frames/frame_painting.h"
#include "mainwindow/main_workbench.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/alerts.h"
#include "workbench/preview_transform.h"

namespace {

// In points of the screen.
constexpr double edgeReach = 5, turnReach = 8, smallestNewSide = 6, smallestSide = 10, dragStart = 2;
constexpr double slipReach = 6;

constexpr int turnCursor = 615;

/// The double arrow that points from the frame's centre to the handle, as the user sees it.
Qt::CursorShape resizeCursor(const FrameShape& shape, DragHandle handle, const PreviewGeometry& preview) {
  const Point direction = handleDirection(handle);
  const DoublePoint outwards = shape.centre() + DoublePoint{double(direction.x), double(direction.y)};
  const QLineF line(toPreview(shape.centre(), preview), toPreview(shape.fromOwnAxes(outwards), preview));
  constexpr Qt::CursorShape arrows[] = {Qt::SizeHorCursor, Qt::SizeBDiagCursor, Qt::SizeVerCursor,
                                        Qt::SizeFDiagCursor};
  return arrows[std::lround(line.angle() / 45) % 4];
}

}  // namespace

const PreviewGeometry& FrameTool::geometry() const {
  return workbench_.preview().geometry;
}

/// The entry of a job that stands in for the open picture is one frame, and the compact window has only one.
bool FrameTool::canDrawFrames() const {
  return !workbench_.session().isPictureAside() && !workbench_.preferences().Internal_IsInMARLDMode;
}

bool FrameTool::copiesAtEnd(const PreviewPointer& pointer) const {
  return canDrawFrames() && pointer.modifiers.testFlag(Qt::ControlModifier);
}

FrameTool::Hit FrameTool::hitTest(const PreviewPointer& pointer) const {
  const FrameList& frames = workbench_.frames();
  const FrameShape current = shapeOf(frames.front());
  const DoublePoint point = toImage(pointer.position, geometry());
  const double reach = edgeReach * pointer.pixelsPerPoint * inchesPerPixel(geometry());

  if (canBeTurned(frames.front())) {
    for (const QPointF handle : rotationHandlePoints(current, geometry(), pointer.pixelsPerPoint)) {
      const QPointF offset = (pointer.position - handle) / pointer.pixelsPerPoint;
      if (std::max(std::abs(offset.x()), std::abs(offset.y())) <= turnReach) return {Zone::turn};
    }
  }
  const SizeLocks& locks = workbench_.sizeLocks();
  const bool wideCorners = locks.width && locks.height && locks.equalScales;
  if (const auto handle = hitTestRotatedFrameEdges(current, point, reach, wideCorners)) {
    return {Zone::resize, *handle};
  }

  // Within the current frame, others are taken by their edges.
  const bool isInside = pointInRotatedFrame(current, point);
  int place = 1;
  for (auto other = std::next(frames.begin()); other != frames.end(); ++other, ++place) {
    const bool isHit = isInside ? hitTestRotatedFrameEdges(shapeOf(*other), point, reach).has_value()
                                : pointInRotatedFrame(shapeOf(*other), point, reach);
    if (isHit) return {.zone = Zone::otherFrame, .frame = place};
  }
  if (!isInside) return {canDrawFrames() ? Zone::outside : Zone::none};
  const bool fillsZoom = geometry().isZoomed && rectDoubleInside(geometry().shown, frames.front().scanRect());
  return {fillsZoom ? Zone::none : Zone::move};
}

DoublePoint FrameTool::smallestSides(double points, const PreviewPointer& pointer) const {
  const double side = points * pointer.pixelsPerPoint * inchesPerPixel(geometry());
  DoubleRect smallest{0, 0, side, side};
  clampScanRectToImage(smallest, workbench_.pictureRect().width, workbench_.pictureRect().height);
  return {smallest.width, smallest.height};
}

QCursor FrameTool::cursor(const PreviewPointer& pointer) const {
  const Hit hit = gesture_ ? gesture_->hit : hitTest(pointer);
  const bool copies = gesture_ ? copiesAtEnd(pointer) : pointer.modifiers.testFlag(Qt::AltModifier);
  switch (hit.zone) {
    case Zone::outside:
      return copies && !gesture_ ? Qt::DragCopyCursor : Qt::CrossCursor;
    case Zone::move:
      return copies && gesture_ ? Qt::DragCopyCursor : Qt::SizeAllCursor;
    case Zone::otherFrame:
      return copies ? Qt::DragCopyCursor : Qt::PointingHandCursor;
    case Zone::resize:
      return resizeCursor(shapeOf(workbench_.frame()), hit.handle, geometry());
    case Zone::turn:
      return artworkCursor(turnCursor);
    case Zone::none:
      break;
  }
  return Qt::ArrowCursor;
}

void FrameTool::press(const PreviewPointer& pointer) {
  Hit hit = hitTest(pointer);
  // Before another frame becomes the current one, the user sees what this one has made of a typed number.
  const bool leavesFrame = hit.zone == Zone::outside || hit.zone == Zone::otherFrame;
  if (leavesFrame && workbench_.commitHeldField()) return;
  if (pointer.modifiers.testFlag(Qt::AltModifier) && copyText(pointer) != Text::none) return copyTo(pointer);
  if (hit.zone == Zone::none) return;
  if (hit.zone == Zone::otherFrame) {
    selectFrame(hit.frame);
    hit.zone = Zone::move;
  }
  gesture_ = {hit, toImage(pointer.position, geometry()), workbench_.frames(), hit.frame > 0};
}

void FrameTool::drag(const PreviewPointer& pointer) {
  if (!gesture_) return;
  if (gesture_->hit.zone == Zone::outside) return drawNewFrame(pointer);
  const double way =
      (pointer.position - toPreview(gesture_->start, geometry())).manhattanLength() / pointer.pixelsPerPoint;
  if (!gesture_->hasChanged && way < (gesture_->isClick ? slipReach : dragStart)) return;

  const auto dragged = draggedFrame(pointer);
  if (std::exchange(gesture_->isStuck, !dragged) != !dragged)
    workbench_.shell().showHint(dragged ? "" : stringText(Text::noRoomToTurn));
  if (!dragged) return;
  gesture_->hasChanged = true;
  workbench_.changeFrame(*dragged, Refresh::live);
}

std::optional<FrameSettings> FrameTool::draggedFrame(const PreviewPointer& pointer) const {
  const FrameSettings& frame = gesture_->before.front();
  const DoublePoint from = gesture_->start, to = toImage(pointer.position, geometry());
  const DoubleRect picture = workbench_.pictureRect();
  const DoubleRect bounds = isShapeInside(shapeOf(frame), geometry().shown) ? geometry().shown : picture;
  switch (gesture_->hit.zone) {
    case Zone::resize:
      return resizedFrame(frame, gesture_->hit.handle, to - from,
                          {bounds, smallestSides(smallestSide, pointer), workbench_.sizeLocks()});
    case Zone::turn:
      return turnedFrame(frame, from, to, pointer.modifiers.testFlag(Qt::ShiftModifier), picture);
    default:
      return movedFrame(frame, to - from, bounds);
  }
}

/// The new frame is there while the band is large enough.
void FrameTool::drawNewFrame(const PreviewPointer& pointer) {
  const DoubleRect band =
      imageRectBetween(toPreview(gesture_->start, geometry()), pointer.position, geometry());
  const DoublePoint smallest = smallestSides(smallestNewSide, pointer);
  if (band.width < smallest.x || band.height < smallest.y) {
    if (std::exchange(gesture_->hasChanged, false)) workbench_.replaceFrames(gesture_->before);
    return;
  }
  if (std::exchange(gesture_->hasChanged, true)) {
    return workbench_.changeFrame(withShape(workbench_.frame(), {band}), Refresh::live);
  }
  FrameList frames = gesture_->before;
  frames.push_front(withShape(workbench_.furtherFrame(), {band}));
  workbench_.replaceFrames(std::move(frames));
}

void FrameTool::release(const PreviewPointer& pointer) {
  drag(pointer);
  std::optional<Gesture> gesture = std::exchange(gesture_, {});
  if (!gesture || !gesture->hasChanged) return;
  const FrameSettings& frame = workbench_.frame();
  if (gesture->hit.zone == Zone::move && copiesAtEnd(pointer)) {
    gesture->before.push_front(asCopy(frame));
    workbench_.replaceFrames(std::move(gesture->before));
  } else {
    workbench_.changeFrame(FrameSettings(frame), Refresh::settled);
  }
  emit workbench_.frameGestureEnded();
}

bool FrameTool::cancel() {
  std::optional<Gesture> gesture = std::exchange(gesture_, {});
  if (!gesture) return false;
  if (!gesture->hasChanged) return true;
  if (gesture->hit.zone == Zone::outside) {
    workbench_.replaceFrames(std::move(gesture->before));
  } else {
    workbench_.changeFrame(gesture->before.front(), Refresh::settled);
  }
  return true;
}

void FrameTool::selectFrame(int place) {
  FrameList frames = workbench_.frames();
  makeFrameCurrent(frames, *std::next(frames.begin(), place));
  workbench_.replaceFrames(std::move(frames));
}

Text FrameTool::copyText(const PreviewPointer& pointer) const {
  const Zone zone = hitTest(pointer).zone;
  if (zone == Zone::otherFrame) return Text::copySettingsHere;
  return zone == Zone::outside && seenRect(geometry()).contains(pointer.position) ? Text::copyFrameHere
                                                                                  : Text::none;
}

void FrameTool::copyTo(const PreviewPointer& pointer) {
  const Hit hit = hitTest(pointer);
  if (hit.zone == Zone::outside) return duplicateFrameAt(pointer.position);
  if (hit.zone != Zone::otherFrame) return;
  const DoublePoint point = toImage(pointer.position, geometry());
  copySettingsInto(hit.frame, pointInRotatedFrame(shapeOf(workbench_.frame()), point));
}

void FrameTool::copySettingsInto(int place, bool withCaption) {
  FrameList frames = workbench_.frames();
  FrameSettings& target = *std::next(frames.begin(), place);
  copyFrameSettings(frames.front(), target);
  const bool isComplete = !withCaption || copyFrameIptc(frames.front(), target, workbench_.deviceStore());
  makeFrameCurrent(frames, target);
  workbench_.replaceFrames(std::move(frames));
  emit workbench_.workTaken(Refresh::settled);
  if (!isComplete) showError(Text::frameDataNotCopied, workbench_.window());
}

/// The corner that the user sees at the top left comes to the pointer.
void FrameTool::duplicateFrameAt(QPointF position) {
  FrameList frames = workbench_.frames();
  const Quad corners = shapeOf(frames.front()).corners();
  const DoublePoint topLeft = std::ranges::min(corners, {}, [&](DoublePoint corner) {
    const QPointF seen = toPreview(corner, geometry());
    return seen.x() + seen.y();
  });
  frames.insert(std::next(frames.begin()),
                duplicatedFrame(frames.front(), toImage(position, geometry()) - topLeft, geometry().shown));
  workbench_.replaceFrames(std::move(frames));
}
