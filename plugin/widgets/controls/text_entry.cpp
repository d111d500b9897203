#include "widgets/controls/text_entry.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <utility>

#include "widgets/controls/lines_field.h"

namespace {

/// It is part of the window, which so keeps the keyboard. A window of its own would lie anywhere under
/// Wayland, and lose what is typed or clicked while a slow disk takes the text before.
class TextEntry : public LinesField {
 public:
  using Keep = std::function<bool(const std::string& typed)>;

  TextEntry(QWidget& parent, const std::string& text, Keep keep)
      : LinesField(QString::fromStdString(text), &parent), before_(text), keep_(std::move(keep)) {
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(2);
    selectAll();
    qApp->installEventFilter(this);
  }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override { event->accept(); }
  void focusOutEvent(QFocusEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  bool end(bool isConfirmed);
  void close();

  std::string before_;
  Keep keep_;
  bool isEnding_ = false, wasPressed_ = false;
};

/// Answers false when the text can't be kept.
bool TextEntry::end(bool isConfirmed) {
  if (isEnding_) return true;
  const QScopedValueRollback ending(isEnding_, true);
  std::string typed = toPlainText().toStdString();
  // Tables end what is copied from them with a line break.
  if (typed != before_) typed.erase(typed.find_last_not_of('\n') + 1);
  // A text that was only deleted comes back: the key was meant for the picture.
  const bool isLeft = !isConfirmed && toPlainText().trimmed().isEmpty();
  if (typed != before_ && !isLeft && !keep_(typed)) {
    setFocus();
    return false;
  }
  close();
  return true;
}

void TextEntry::close() {
  const QScopedValueRollback ending(isEnding_, true);
  qApp->removeEventFilter(this);
  if (hasFocus()) parentWidget()->setFocus();
  hide();
  deleteLater();
}

/// The press waits in its turn while the text is stored, and then finds all as it is.
bool TextEntry::eventFilter(QObject* watched, QEvent* event) {
  const auto* target = qobject_cast<QWidget*>(watched);
  if (!target || target == this || isAncestorOf(target) || target->windowType() == Qt::Popup) return false;
  const bool isBeside = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Wheel;
  const bool endsWindow = event->type() == QEvent::Close && target == window();
  if ((!isBeside && !endsWindow) || end(false)) return false;
  event->setAccepted(
      isBeside);  // Or the window would close all the same, and the press go on to its parents.
  return true;
}

void TextEntry::keyPressEvent(QKeyEvent* event) {
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (event->key() == Qt::Key_Escape) return close();
  // Who goes on with the Tab key means to keep the text.
  if ((isEnter && !(event->modifiers() & Qt::ShiftModifier)) || event->key() == Qt::Key_Tab)
    return void(end(true));
  LinesField::keyPressEvent(event);
  // What the text has no use for is a command of the window.
  event->setAccepted(event->isAccepted() || event->text().isEmpty() || !end(false));
}

/// The right button must not reach what lies below, either.
void TextEntry::mousePressEvent(QMouseEvent* event) {
  LinesField::mousePressEvent(event);
  event->accept();
  wasPressed_ = true;
}

/// Many click twice to begin, and mean the whole text.
void TextEntry::mouseDoubleClickEvent(QMouseEvent* event) {
  if (std::exchange(wasPressed_, true)) LinesField::mouseDoubleClickEvent(event);
}

void TextEntry::focusOutEvent(QFocusEvent* event) {
  LinesField::focusOutEvent(event);
  if (event->reason() == Qt::OtherFocusReason || event->reason() == Qt::ShortcutFocusReason) end(false);
}

void TextEntry::hideEvent(QHideEvent* event) {
  LinesField::hideEvent(event);
  if (!end(false)) close();  // Nobody could mend the text any more.
}

}  // namespace

void showTextEntry(QWidget& parent, const QRect& place, const std::string& text,
                   std::function<bool(const std::string& typed)> keep) {
  auto* entry = new TextEntry(parent, text, std::move(keep));
  // It is cut off at the edge, since beside it stands what the next click may be meant for.
  QRect room = place & parent.rect();
  const int line = entry->fontMetrics().height() + 8;
  if (room.height() < line) room.setTop(room.bottom() - line);
  entry->setGeometry(room);
  entry->show();
  entry->setFocus();
}
