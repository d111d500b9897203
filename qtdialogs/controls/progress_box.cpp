/*
 * Stacks a status line, a work line, a bar and a picture in a group box that is visible only while
 * the status has text. Each slot fills its own child widget, and the status slot alone also shows
 * or hides the box.
 */
#include "qtdialogs/controls/progress_box.h"

#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>
#include <algorithm>

#include "qtdialogs/controls/separator.h"

namespace {

constexpr int canvasSide = 128;
constexpr int barSteps = 100;

/// A long name must not widen the window.
QLabel* makeProgressLine() {
  auto* line = new QLabel;
  line->setTextFormat(Qt::PlainText);
  line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  return line;
}

void showShortened(QLabel& line, const QString& text) {
  // Cuts out the middle, so the beginning and the end of a long name stay readable. The width is
  // the one the line has at this call.
  line.setText(line.fontMetrics().elidedText(text, Qt::ElideMiddle, line.width()));
}

}  // namespace

CblProgress::CblProgress(QWidget* parent)
    : QGroupBox(parent),
      status_(makeProgressLine()),
      work_(makeProgressLine()),
      bar_(new QProgressBar),
      picture_(new QLabel) {
  status_->setAlignment(Qt::AlignCenter);
  bar_->setRange(0, barSteps);
  bar_->setValue(0);
  bar_->setTextVisible(false);
  picture_->setFixedSize(canvasSide, canvasSide);
  picture_->setAlignment(Qt::AlignCenter);
  // Nothing around it moves when work begins and ends.
  QSizePolicy keepsRoom = sizePolicy();
  keepsRoom.setRetainSizeWhenHidden(true);
  setSizePolicy(keepsRoom);
  hide();

  auto* lines = new QVBoxLayout(this);
  lines->setSpacing(2);
  lines->addWidget(status_);
  lines->addWidget(new CblHSeparator);
  lines->addWidget(work_);
  lines->addWidget(bar_);
  lines->addSpacing(4);
  lines->addWidget(picture_, 0, Qt::AlignHCenter);
}

void CblProgress::slotSetStatus(const QString& text) {
  setVisible(!text.isEmpty());
  showShortened(*status_, text);
}

void CblProgress::slotSetWork(const QString& text) {
  showShortened(*work_, text);
}

void CblProgress::slotSetProgress(double fraction) {
  // Rounds down: 0.456 gives 45, and 1.7 gives 100. The comparison also fails for NaN, which
  // therefore gives 0.
  bar_->setValue(fraction > 0 ? int(std::min(fraction, 1.0) * barSteps) : 0);
}

void CblProgress::slotSetPicture(const QImage& picture) {
  if (picture.isNull()) return picture_->clear();
  // Scales to device pixels to stay sharp: a ratio of 2 makes the square 256 pixels wide.
  const QSize room = picture_->size() * devicePixelRatio();
  QPixmap fitted = QPixmap::fromImage(picture.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation));
  // Without the ratio the label would take those 256 pixels as its own units and show only a part.
  fitted.setDevicePixelRatio(devicePixelRatio());
  picture_->setPixmap(fitted);
}
