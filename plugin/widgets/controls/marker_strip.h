#pragma once

#include <QColor>
#include <QWidget>
#include <vector>

/// A ramp with markers that the user drags, such as shadow, middle and highlight below a histogram. They keep
/// their order. The arrow keys step the marker that was touched last, and the space bar goes on to the next.
///
///     control<CblMarkerStrip>(levels, 0, 255, std::vector<QColor>{Qt::black, Qt::gray, Qt::white})
class CblMarkerStrip : public QWidget {
  Q_OBJECT
 public:
  /// The ramp begins and ends this many points inside: a graph above it should too.
  static constexpr int endRoom = 6;

  /// One marker for each colour, spread over the range.
  CblMarkerStrip(int minimum, int maximum, const std::vector<QColor>& markers);

  /// Markers count from 0.
  int value(int marker) const { return markers_.at(marker).value; }
  void setValue(int marker, int value);
  /// The one that the user has moved, when the command comes.
  int currentMarker() const { return current_; }
  /// It answers false when a key has moved it.
  bool isDragged() const { return !atPress_.empty(); }
  /// A carried marker keeps its share of the way between its neighbours when they move, as a middle tone
  /// does.
  void setCarried(int marker) { markers_.at(marker).isCarried = true; }
  /// The least distance between neighbours; 1 at first.
  void setGap(int gap) { gap_ = gap; }
  /// The values, and the ramp with them, rise from right to left.
  void setReversed(bool isReversed);
  /// Tells where a value lies in the widget.
  double placeOf(int value) const;

  QSize sizeHint() const override;

 signals:
  void edited();
  void released();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  struct Marker {
    int value;
    QColor color;
    bool isCarried = false;
  };

  int count() const { return static_cast<int>(markers_.size()); }
  int valueAt(double place) const;
  int nearestMarker(double place) const;
  /// Tells how far the current marker can go in this direction, -1 or 1.
  int limit(int direction) const;
  void moveCurrent(int value, const std::vector<Marker>& before);

  int minimum_, maximum_, gap_ = 1;
  std::vector<Marker> markers_;
  std::vector<Marker> atPress_;  ///< empty outside a drag
  bool isReversed_ = false;
  int current_ = 0, hovered_ = -1;
  double grip_ = 0;  ///< from the pointer to the marker that it holds
};
