#pragma once

#include <QMimeData>
#include <QPlainTextEdit>

/// Qt 6.4 crashes when it pastes while the clipboard is empty, as after the end of the program that copied.
class LinesField : public QPlainTextEdit {
 public:
  using QPlainTextEdit::QPlainTextEdit;

 protected:
  void insertFromMimeData(const QMimeData* source) override {
    if (!source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
  }
};
