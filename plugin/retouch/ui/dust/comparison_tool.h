#pragma once

#include <QImage>
#include <optional>

#include "imaging/geometry/preview_geometry.h"
#include "workbench/preview_tool.h"

/// The corner or edge within `reach` of a point, corners first; `whole` inside the rectangle.
std::optional<DragHandle> hitTestComparisonRect(const Rect& rect, QPointF point, double reach);

/// Paints the detail of the dust dialog, and lets the user compare: the original shows while the button is
/// held, and around the comparison rectangle. Places are pixels of the picture at its full size.
class ComparisonTool : public PreviewTool {
 public:
  struct Pictures {
    Point corner;
    QImage original, cleaned, infrared;
  };
  void setPictures(Pictures pictures) { pictures_ = std::move(pictures); }
  const Pictures& pictures() const { return pictures_; }

  /// The part that is seen. The rectangle goes along.
  void setView(const Rect& view);
  /// The rectangle begins in the middle.
  void setComparing(bool isComparing);
  void setInfraredShown(bool isShown) { showsInfrared_ = isShown; }

  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer&) override { cancel(); }
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  struct Grip {
    DragHandle handle;
    QPointF start;
    Rect rect;
  };
  std::optional<DragHandle> handleAt(const PreviewPointer& pointer) const;

  Pictures pictures_;
  Rect view_;
  std::optional<Rect> compared_;
  std::optional<Grip> grip_;
  bool isHeld_ = false, showsInfrared_ = false;
};
