#pragma once

#include <QGraphicsScene>
#include <QGraphicsTextItem>
#include <QGraphicsView>
#include <QTextCursor>

#include "print/page/rich_text.h"

/// Edits a text where it stands on the page, with the lines that the print will have. It takes all keys.
class TextEditor : public QGraphicsView {
  Q_OBJECT

 public:
  TextEditor(QWidget* parent, const RichText& text);

  RichText text() const;
  /// Both the length of the lines and the height of all of them count in millimetres.
  void setLineLength(double length);
  double depth() const;
  /// Puts the editor over this rectangle of its parent, whose width is that of the lines.
  void place(const QRectF& box);
  /// It counts in the parent's coordinates.
  QRect caretRect() const;

  /// Both are those at the caret.
  TextFont currentFont() const;
  TextAlignment currentAlignment() const;
  /// The selection takes what `to` has in place of `from`; its other formats stay. Without a selection this
  /// counts for what is typed next, and `orForAll` for the whole text as well.
  void changeFont(const TextFont& from, const TextFont& to, bool orForAll = false);
  void setCurrentAlignment(TextAlignment alignment);
  void insertText(const std::string& text);

  /// Remembers the text for `takeBackTrial`, which undoes all changes since, as often as it is called.
  void beginTrial();
  void takeBackTrial();

 signals:
  /// The text, its formats or the caret's place may have changed.
  void changed();
  /// The user has pressed Escape.
  void finished();

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  bool event(QEvent* event) override;
  bool viewportEvent(QEvent* event) override;

 private:
  void followChange();
  void cutSurplus();

  QGraphicsScene scene_;
  QGraphicsTextItem* item_;
  QObject* control_ = nullptr;
  QTextCursor trialCursor_;
  int trialSteps_ = 0;
};
