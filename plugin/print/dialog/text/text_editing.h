#pragma once

#include <QObject>
#include <QPointer>
#include <QRubberBand>
#include <optional>

#include "print/dialog/canvas/page_canvas.h"
#include "print/ui/text/format_bar.h"

/// Edits the texts of the page where they stand, and makes new free texts. The layout changes only when the
/// editing ends, in one step of Undo.
class PageTextEditing : public QObject {
  Q_OBJECT

 public:
  PageTextEditing(LayoutEditor& editor, CblPageCanvas& canvas);

  /// A picture cell has no text, and a free text no note.
  void beginTextEditing(ElementId id, TextRole role);
  /// Keeps the text. A free text that is left empty is removed.
  void endTextEditing();
  /// It is null while nothing is edited.
  TextEditor* textEditor() const { return field_; }

  /// So much room the text bar needs above the canvas.
  int barHeight() const { return bar_->sizeHint().height(); }

  /// While the tool is in use, a drag on the page makes the frame of a new text.
  bool usesTextTool() const { return usesTool_; }
  void useTextTool(bool use);

 signals:
  void toolChanged();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void open(const LayoutElement& element, TextRole role);
  void followLayout();
  void placeEditWindow();
  void keepCaretVisible();
  bool belongsToEditing(const QWidget& clicked) const;
  bool takeToolEvent(const QEvent& event);
  void newTextFrame(const QRect& dragged);
  void watchInput();
  PageText& editedText() { return role_ == TextRole::note ? element_.note : element_.caption; }

  LayoutEditor& editor_;
  CblPageCanvas& canvas_;
  CblTextFormatBar* bar_;
  QPointer<TextEditor> field_;
  LayoutElement element_;  ///< It is a copy, and has no id when it is new.
  TextRole role_ = TextRole::caption;
  int page_ = 0;

  bool usesTool_ = false;
  QRubberBand* band_;
  std::optional<QPoint> bandStart_;
};
