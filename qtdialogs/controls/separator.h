/*
 * Offers a separator in two directions; the base class has a protected constructor, so windows use
 * the subclasses, which fix the frame shape.
 */
#pragma once

#include <QFrame>

/// A thin line between two parts of a window.
class CblSeparator : public QFrame {
 protected:
  CblSeparator(Shape direction, QWidget* parent);
  void paintEvent(QPaintEvent* event) override;
};

class CblVSeparator : public CblSeparator {
 public:
  explicit CblVSeparator(QWidget* parent = nullptr) : CblSeparator(VLine, parent) {}
};

class CblHSeparator : public CblSeparator {
 public:
  explicit CblHSeparator(QWidget* parent = nullptr) : CblSeparator(HLine, parent) {}
};
