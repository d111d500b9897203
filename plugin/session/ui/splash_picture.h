#pragma once

#include <QImage>
#include <QWidget>

#include "widgets/background_work.h"

/// The program's picture with its name, or one that whoever installed the program has given it.
class SplashPicture : public QWidget {
 public:
  SplashPicture();

 private:
  void paintEvent(QPaintEvent* event) override;

  QImage image_;
  bool hasTitle_;
  BackgroundWork drawing_;
};
