#pragma once

#include <memory>

class QApplication;
class QWidget;

/// Hands do more than they mean: they turn the wheel in passing, slip a little in a click, click twice, and
/// hold a key too long. Qt takes all that for commands, and "Löschen" is one of them.
class SlipGuards {
 public:
  SlipGuards();
  ~SlipGuards();

  void watch(QApplication& application);
  void watch(QWidget& widget);

 private:
  struct Guards;
  std::unique_ptr<Guards> guards_;
};
