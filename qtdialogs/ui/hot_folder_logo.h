#pragma once

#include <QBasicTimer>
#include <QWidget>

/// Two folders, and arrows that travel from one to the other while the folders are watched.
class HotFolderLogo : public QWidget {
 public:
  HotFolderLogo();
  void setRunning(bool isRunning);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

 private:
  QBasicTimer timer_;
  int litArrow_ = 0;
};
