#pragma once

#include <QPointer>
#include <QWidget>
#include <initializer_list>
#include <vector>

/// The window that dialogs without a nearer owner belong to: the main window while there is one, otherwise
/// null.
QWidget* getOwnerWindow();
void setMainWindow(QWidget* window);

/// Hides the windows of the program for as long as the object lives, such as while the light table covers the
/// screen.
class HiddenWindows {
 public:
  explicit HiddenWindows(std::initializer_list<const QWidget*> except = {});
  ~HiddenWindows();
  HiddenWindows(const HiddenWindows&) = delete;
  HiddenWindows& operator=(const HiddenWindows&) = delete;

 private:
  std::vector<QPointer<QWidget>> windows_;
};
