#include "widgets/controls/number_field.h"

#include <QAbstractSlider>
#include <QApplication>
#include <QKeyEvent>
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <utility>

#include "platform/text.h"

using namespace std::chrono_literals;

std::optional<double> readNumber(const QString& text) {
  std::string characters = text.trimmed().replace(',', '.').toStdString();
  if (characters.starts_with('+')) characters.erase(0, 1);
  const char* end = characters.data() + characters.size();
  double number = 0;
  auto [rest, error] = std::from_chars(characters.data(), end, number, std::chars_format::fixed);
  if (error != std::errc() || rest != end || !std::isfinite(number)) return std::nullopt;
  return number;
}

CblNumberField::CblNumberField(double minimum, double maximum, int decimals)
    : minimum_(minimum), maximum_(maximum), value_(std::clamp(0.0, minimum, maximum)), decimals_(decimals) {
  setAlignment(Qt::AlignRight);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  showValue();
  correction_.setSingleShot(true);
  connect(this, &QLineEdit::textEdited, this, &CblNumberField::onTyped);
  connect(&correction_, &QTimer::timeout, this, &CblNumberField::correctEntry);
}

void CblNumberField::setValue(double value) {
  value = std::clamp(value, minimum_, maximum_);
  bool changed = value != value_;
  value_ = value;
  bool isBeingRead = correction_.isActive() && !changed;
  if (!isBeingRead && readEntry() != rounded(value)) {
    correction_.stop();
    showValue();
  }
  if (changed) emit valueChanged(value_);
}

void CblNumberField::setRange(double minimum, double maximum, int decimals) {
  minimum_ = minimum;
  maximum_ = maximum;
  decimals_ = decimals;
  updateGeometry();
  setValue(value_);
}

void CblNumberField::hideZero(bool hides) {
  if (std::exchange(hidesZero_, hides) != hides) showValue();
}

double CblNumberField::rounded(double value) const {
  return readNumber(QString::fromStdString(formatFixedPoint(value, decimals_))).value_or(value);
}

std::optional<double> CblNumberField::readEntry() const {
  return hidesZero_ && text().isEmpty() ? 0 : readNumber(text());
}

QSize CblNumberField::sizeHint() const {
  std::size_t digits = std::max({formatFixedPoint(minimum_, decimals_).size(),
                                 formatFixedPoint(maximum_, decimals_).size(), std::size_t{4}});
  int height = QLineEdit::sizeHint().height();
  return {fontMetrics().horizontalAdvance(QString(static_cast<int>(digits), '0')) + 14, height};
}

void CblNumberField::onTyped() {
  std::optional<double> typed = readEntry();
  double value = std::clamp(typed ? rounded(*typed) : value_, minimum_, maximum_);
  if (typed == value) {
    correction_.stop();
  } else {
    correction_.start(2s);
  }
  const QString entry = text();
  const int cursor = cursorPosition();
  changeByUser(value);
  // Whoever takes the value may have limits of their own, and the next digit may still mend it.
  if (text() != entry) {
    setText(entry);
    setCursorPosition(cursor);
    correction_.start(2s);
  }
}

void CblNumberField::changeByUser(double value) {
  if (value == value_) return;
  value_ = value;
  emit valueChanged(value_);
  emit edited();
}

void CblNumberField::showValue() {
  bool isHidden = hidesZero_ && value_ == 0;
  setText(isHidden ? "" : QString::fromStdString(formatFixedPoint(value_, decimals_)));
}

void CblNumberField::correctEntry() {
  showValue();
  selectAll();
  QApplication::beep();
}

void CblNumberField::keyPressEvent(QKeyEvent* event) {
  int direction = event->key() == Qt::Key_Up ? 1 : event->key() == Qt::Key_Down ? -1 : 0;
  if (direction != 0 && !isReadOnly()) {
    correction_.stop();
    changeByUser(std::clamp(rounded(value_ + direction * std::pow(10.0, -decimals_)), minimum_, maximum_));
    showValue();
    selectAll();
  } else if (event->matches(QKeySequence::Undo) && (!readEntry() || (undoesByItself_ && value_ != former_))) {
    correction_.stop();
    if (undoesByItself_) changeByUser(former_);
    showValue();
    selectAll();
  } else if (event->matches(QKeySequence::Undo)) {
    event->ignore();  // undoes the change of the value, which is the dialog's to do
  } else {
    QLineEdit::keyPressEvent(event);
    // Where the window stays, the next number takes this one's place.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) selectAll();
  }
}

/// Qt would select the digits on one side of the point, and a 15 typed over "32.1" would become 15.1.
void CblNumberField::mouseDoubleClickEvent(QMouseEvent* event) {
  QLineEdit::mouseDoubleClickEvent(event);
  selectAll();
}

/// The hand moves a little in a double click, which would leave a part selected.
void CblNumberField::mouseMoveEvent(QMouseEvent* event) {
  if (selectedText() != text()) QLineEdit::mouseMoveEvent(event);
}

void CblNumberField::focusInEvent(QFocusEvent* event) {
  QLineEdit::focusInEvent(event);
  if (event->reason() != Qt::ActiveWindowFocusReason) former_ = value_;
}

void CblNumberField::focusOutEvent(QFocusEvent* event) {
  QLineEdit::focusOutEvent(event);
  if (!correction_.isActive()) showValue();
}

void CblNumberField::hideEvent(QHideEvent* event) {
  correction_.stop();
  showValue();
  QLineEdit::hideEvent(event);
}

void coupleSliderAndNumber(QAbstractSlider& slider, CblNumberField& number, const NumberScale& scale) {
  // A number between two positions of the slider must not jump to one of them.
  auto isFollowing = std::make_shared<bool>(false);
  QObject::connect(&number, &CblNumberField::valueChanged, &slider, [=, &slider](double value) {
    *isFollowing = true;
    slider.setValue(scale.sliderFromNumber(value));
    *isFollowing = false;
  });
  QObject::connect(&slider, &QAbstractSlider::valueChanged, &number, [=, &number](int position) {
    if (!*isFollowing) number.setValue(scale.numberFromSlider(position));
  });
  number.setValue(scale.numberFromSlider(slider.value()));
}
