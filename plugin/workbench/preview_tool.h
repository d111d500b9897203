#pragma once

#include <QCursor>
#include <QPointF>
#include <functional>
#include <utility>

class QKeyEvent;
class QPainter;

/// The pointer over the preview.
struct PreviewPointer {
  /// In preview pixels as the user sees them, turned and mirrored: `imaging/preview_geometry.h` leads from
  /// there to the picture. It may lie outside while a button is held.
  QPointF position;
  double pixelsPerPoint = 1;  ///< preview pixels for one point of the screen: for handles of constant size
  Qt::MouseButton button = Qt::NoButton;  ///< that was pressed or released
  Qt::KeyboardModifiers modifiers = {};   ///< Ctrl with Shift arrives as Alt, which window managers take
};

/// What takes the clicks and drags on the preview for a while, and paints over it: a pipette, a lasso, the
/// frames themselves. See `Workbench::useTool`.
class PreviewTool {
 public:
  virtual ~PreviewTool() = default;

  virtual void hover(const PreviewPointer&) {}
  virtual void press(const PreviewPointer&) {}
  virtual void drag(const PreviewPointer&) {}
  virtual void release(const PreviewPointer&) {}
  virtual void doubleClick(const PreviewPointer&) {}
  /// Escape: drops the gesture that is under way. False when there was none, and the key is somebody else's.
  virtual bool cancel() { return false; }
  /// True when the tool has used the key.
  virtual bool keyPress(const QKeyEvent&) { return false; }

  virtual QCursor cursor(const PreviewPointer&) const { return Qt::CrossCursor; }
  /// The painter counts in preview pixels; cosmetic pens keep their width. The preview is painted anew after
  /// every call above, and by `Workbench::repaintTools`.
  virtual void paint(QPainter&, double /*pixelsPerPoint*/) const {}
  /// Whether the outlines of the frames stay visible under it.
  virtual bool showsFrames() const { return true; }
};

/// A tool is in use for as long as this lives.
class [[nodiscard]] ToolScope {
 public:
  ToolScope() = default;
  explicit ToolScope(std::function<void()> end) : end_(std::move(end)) {}
  ~ToolScope() {
    if (end_) end_();
  }
  ToolScope(ToolScope&& other) noexcept : end_(std::exchange(other.end_, {})) {}
  ToolScope& operator=(ToolScope other) noexcept {
    std::swap(end_, other.end_);
    return *this;
  }

  explicit operator bool() const { return bool(end_); }

 private:
  std::function<void()> end_;
};
