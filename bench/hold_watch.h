#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <algorithm>

/// Notes the longest time between two turns of the event loop, for as long as it lives.
class HoldWatch {
 public:
  HoldWatch() {
    clock_.start();
    ticks_.callOnTimeout([this] {
      longest_ = longestMilliseconds();
      clock_.start();
    });
    ticks_.start(1);
  }

  double longestMilliseconds() const { return std::max(longest_, double(clock_.nsecsElapsed()) / 1e6); }

 private:
  QElapsedTimer clock_;
  QTimer ticks_;
  double longest_ = 0;
};
