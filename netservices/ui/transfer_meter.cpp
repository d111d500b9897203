/*
 * Draws the progress of a transfer as a bar, a percentage and a rate. While the maximum is 0 the
 * bar paints a wandering piece, and each painting starts the timer whose tick causes the next one.
 * The first known length gives the bar a real range, which ends the wandering.
 */
#include "netservices/ui/transfer_meter.h"

#include <QPainter>
#include <algorithm>
#include <utility>

#include "widgets/dialog_items.h"

TransferBar::TransferBar() {
  setRange(0, 0);
  setTextVisible(false);
}

void TransferBar::paintEvent(QPaintEvent* event) {
  constexpr int millisecondsPerStep = 40, stepsPerWay = 40;
  constexpr double thickness = 6;
  QProgressBar::paintEvent(event);
  if (maximum() != 0) return;
  wandering_.start(millisecondsPerStep, this);
  // A triangle wave over 80 steps: at step 0 the share is 1 and the piece is at the left edge, at
  // step 40 it is 0 and the piece is at the right, and at step 60 it is 0.5 on the way back.
  const double length = width() / 4.0,
               share = std::abs(step_ % (2 * stepsPerWay) - stepsPerWay) / double(stepsPerWay);
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(palette().highlight());
  painter.drawRoundedRect(
      QRectF((1 - share) * (width() - length), (height() - thickness) / 2, length, thickness), thickness / 2,
      thickness / 2);
}

/// Only a bar that is painted asks for its next step.
void TransferBar::timerEvent(QTimerEvent*) {
  wandering_.stop();
  ++step_;
  update();
}

TransferMeter::TransferMeter()
    : CblDialog(nullptr, "",
                column({control<TransferBar>(bar), row({label(percent), space(), label(rate)})})) {}

void TransferMeter::showProgress(std::int64_t received, std::optional<std::int64_t> total) {
  constexpr int whole = 100, millisecondsPerSecond = 1000, bytesPerKilobyte = 1024;
  // An empty optional compares less than 0, so this keeps out both an unknown length and a
  // division by zero.
  if (total > 0) {
    const int done = int(std::min<std::int64_t>(received * whole / *total, whole));
    item<QProgressBar>(*this, bar)->setRange(0, whole);
    item<QProgressBar>(*this, bar)->setValue(done);
    setDlgItemText(*this, percent, std::to_string(done) + " %");
  }
  if (!sinceRate_.isValid()) sinceRate_.start();
  if (sinceRate_.elapsed() < millisecondsPerSecond) return;
  // The rate covers the time since the last display, at least a second: 2,048,000 bytes in 2000 ms
  // give 1000 KB. `restart` returns the elapsed time and begins the next span at once.
  const std::int64_t bytes = received - std::exchange(receivedAtRate_, received);
  setDlgItemText(*this, rate,
                 std::to_string(bytes * millisecondsPerSecond / sinceRate_.restart() / bytesPerKilobyte) +
                     " KB pro Sekunde");
}
