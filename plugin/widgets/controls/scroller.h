#pragma once

#include <QScrollArea>

/// Shows its content whole, until it has to do with less height; then the content scrolls.
class CblScroller : public QScrollArea {
  Q_OBJECT
 public:
  explicit CblScroller(QWidget* content);

  /// Asks for that much less height than the content needs. A scroller inside the content gives first, so
  /// that what stands around it stays in view.
  void doWithout(int height);
  /// What it was asked for last.
  int missingHeight() const { return missing_; }

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QSize contentSize() const;
  void fitPage();

  int missing_ = 0;
  int hidden_ = 0;  ///< the part of it that this one scrolls itself
};
