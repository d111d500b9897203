#pragma once

#include <QObject>
#include <functional>
#include <optional>

#include "retouch/ui/clone/wet_paint.h"

/// The clone stamp on the preview. A click with Alt marks the source; the stroke after it fixes the way from
/// the brush to the source, which all further strokes keep.
class CloneTool : public QObject, public PreviewTool {
 public:
  /// `record` has the brush, and says where strokes count from. `finished` gets each stroke.
  CloneTool(Workbench& workbench, const CloneRecord& record, std::function<void(CloneStroke)> finished);

  /// Without a source a stroke would copy every pixel onto itself, unless the texture is looked for.
  bool canPaint() const { return marked_ || way_ || record_.brush.autoTexture; }
  std::function<void()> onSourceMarked;

  /// As the user sees it, in preview pixels.
  Point brushSize() const;
  bool isPainting() const { return stroke_.has_value(); }
  /// The frame has all strokes now, so the next preview shows them.
  void letPaintDry() { keepsWetPaint_ = false; }

  void hover(const PreviewPointer& pointer) override { pointer_ = pointer.position; }
  void press(const PreviewPointer& pointer) override;
  void drag(const PreviewPointer& pointer) override;
  void release(const PreviewPointer& pointer) override;
  void doubleClick(const PreviewPointer& pointer) override;
  void leave() override { pointer_.reset(); }
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;
  void paint(QPainter& painter, double pixelsPerPoint) const override;

 private:
  const PreviewGeometry& geometry() const { return workbench_.preview().geometry; }
  CloneGrid grid() const;
  /// It leads from the preview's pixels as the file lies to those that the user sees.
  QTransform toSeen() const;
  CloneStroke emptyStroke() const;
  bool marksSource(const PreviewPointer& pointer) const;
  /// The middle of the brush in the record's units.
  Point placeOf(QPointF seen) const;
  void dabAt(Point seen);
  Point wayToTexture(Point corner);
  void onPreviewChanged();

  Workbench& workbench_;
  const CloneRecord& record_;
  std::function<void(CloneStroke)> finished_;

  std::optional<QPointF> pointer_;
  std::optional<Point> marked_, way_;  ///< in the record's units

  std::optional<CloneStroke> stroke_;  ///< that is under way
  BrushMask mask_;
  Point lastDab_;
  struct Texture {
    Point corner, way;  ///< in the record's units
  };
  std::optional<Texture> texture_;  ///< that the stroke has found last
  std::optional<WetPaint> wet_;
  bool keepsWetPaint_ = false;  ///< it has strokes that the frame hasn't
};
