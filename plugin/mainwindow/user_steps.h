#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>
#include <functional>

/// Sees the input of all windows, and tells when the user begins something: what comes of it is one step for
/// Undo. What is typed into a field is one, and so are the moves of a slider and of the wheel.
class UserSteps : public QObject {
 public:
  explicit UserSteps(std::function<void()> begin);

  /// A button of the mouse is down.
  bool isDragging() const { return isDragging_; }

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void beginIn(QWidget* control);

  std::function<void()> begin_;
  QPointer<QWidget> typedInto_;
  bool isDragging_ = false;
};
