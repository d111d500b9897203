#pragma once

#include <QAbstractSlider>
#include <QColor>
#include <optional>
#include <vector>

/// Fills from its neutral point, jumps to a click, goes back to its default on a double click and steps with
/// the arrow keys. With Shift a drag moves it ten times finer.
class CblSlider : public QAbstractSlider {
 public:
  CblSlider(int minimum, int maximum, Qt::Orientation orientation = Qt::Horizontal);

  /// The neutral point is 0 at first, or the end that is nearest to it.
  void setNeutral(int position);
  /// Without one, the default is a neutral point that lies inside the range, else the value that it was first
  /// shown with.
  void setDefault(int position) { default_ = position; }
  /// Colours at even distances from the minimum to the maximum, in place of the fill.
  void setRamp(std::vector<QColor> colors);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

 private:
  bool hasInnerNeutral() const { return neutral_ > minimum() && neutral_ < maximum(); }
  QSize oriented(QSize size) const { return orientation() == Qt::Horizontal ? size : size.transposed(); }
  // Places are counted along the track, from the end with the minimum.
  double placeOf(int position) const;
  double placeOf(const QMouseEvent& event) const;
  void moveTo(double place);
  void paintTrack(QPainter& painter) const;

  int neutral_ = 0;
  std::optional<int> default_;
  std::vector<QColor> ramp_;
  double handlePlace_ = 0, pointerPlace_ = 0;  ///< of a drag
};
