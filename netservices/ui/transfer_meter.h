#pragma once

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QProgressBar>
#include <cstdint>
#include <optional>

#include "widgets/dialog.h"

/// A progress bar that shows a wandering piece for as long as no length is known.
class TransferBar : public QProgressBar {
 public:
  TransferBar();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

 private:
  QBasicTimer wandering_;
  int step_ = 0;
};

/// Shows how far a transfer has come, and how fast it goes.
class TransferMeter : public CblDialog {
 public:
  enum Item { bar = 1000, percent = 1001, rate = 1034 };

  TransferMeter();
  void showProgress(std::int64_t received, std::optional<std::int64_t> total);

 private:
  QElapsedTimer sinceRate_;
  std::int64_t receivedAtRate_ = 0;
};
