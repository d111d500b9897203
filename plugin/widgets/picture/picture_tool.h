#pragma once

#include <QCursor>
#include <QPointF>

class QKeyEvent;
class QPainter;

/// The pointer over a picture.
struct PicturePointer {
  /// It is given in pixels of the picture as the user sees it, turned and mirrored. It may lie outside.
  QPointF position;
  double pixelsPerPoint = 1;  ///< picture pixels for one point of the screen: for handles of constant size
  Qt::MouseButton button = Qt::NoButton;  ///< that was pressed or released, or is held in a drag
  Qt::KeyboardModifiers modifiers = {};   ///< Ctrl with Shift arrives as Alt, which window managers take
};

/// What takes the clicks and drags on a `PictureView`, and paints over it.
class PictureTool {
 public:
  virtual ~PictureTool() = default;

  virtual void hover(const PicturePointer&) {}
  /// The left or the right button.
  virtual void press(const PicturePointer&) {}
  virtual void drag(const PicturePointer&) {}
  virtual void release(const PicturePointer&) {}
  /// Comes in place of the second press; no release follows.
  virtual void doubleClick(const PicturePointer&) {}
  /// The pointer has left the view.
  virtual void leave() {}
  /// Escape: drops the gesture that is under way. It answers false when there was none, and the key is
  /// somebody else's.
  virtual bool cancel() { return false; }
  /// It answers true when the tool has used the key.
  virtual bool keyPress(const QKeyEvent&) { return false; }

  virtual QCursor cursor(const PicturePointer&) const { return Qt::CrossCursor; }
  /// The painter counts in picture pixels; cosmetic pens keep their width. The view is painted anew after
  /// every call above.
  virtual void paint(QPainter&, double /*pixelsPerPoint*/) const {}
};
