#pragma once

#include <QLineEdit>
#include <QTimer>
#include <optional>

#include "widgets/node.h"

class QAbstractSlider;

/// A text field for a number. What is typed counts at once, kept within the range. An entry that is no number
/// or had to be limited stays readable for two seconds; then the value in force takes its place, selected,
/// with a beep.
class CblNumberField : public QLineEdit {
  Q_OBJECT
  Q_PROPERTY(double value READ value WRITE setValue)
 public:
  explicit CblNumberField(double minimum = 0, double maximum = 100, int decimals = 0);

  double value() const { return value_; }
  /// Leaves the text alone when it already says this value.
  void setValue(double value);
  void setRange(double minimum, double maximum, int decimals = 0);
  /// Shows 0 as an empty field and takes one for 0, so that a table shows only what is set.
  void hideZero(bool hides = true);
  /// Ctrl+Z first brings back the number that was there when the user came. It is for one that the window
  /// doesn't undo; without this, the key would take back what was done before.
  void undoByItself() { undoesByItself_ = true; }

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 signals:
  /// It is sent for changes by typing or by code.
  void valueChanged(double value);
  /// The user has typed another value or stepped to it with the up and down keys.
  void edited();

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  void onTyped();
  void changeByUser(double value);
  /// As the field shows it.
  double rounded(double value) const;
  std::optional<double> readEntry() const;
  void showValue();
  void correctEntry();

  double minimum_, maximum_, value_;
  int decimals_;
  double former_ = 0;  ///< when the field got the keyboard
  bool hidesZero_ = false, undoesByItself_ = false;
  QTimer correction_;  ///< runs while a wrong entry is left to be read
};

/// The number that a text holds, with a point or comma; nothing when it holds anything else.
std::optional<double> readNumber(const QString& text);

/// Lets a slider (or spin, or scroll bar) and a number field show one value.
void coupleSliderAndNumber(QAbstractSlider& slider, CblNumberField& number, const NumberScale& scale);
