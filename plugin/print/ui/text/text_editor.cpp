#include "print/ui/text/text_editor.h"

#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QStyleOptionGraphicsItem>
#include <QTextBlock>
#include <cmath>

#include "print/painter/text_document.h"

namespace {

/// The editor has a frame of its own, so the item draws none for the focus.
class FramelessTextItem : public QGraphicsTextItem {
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override {
    QStyleOptionGraphicsItem plain = *option;
    plain.state &= ~(QStyle::State_HasFocus | QStyle::State_Selected);
    QGraphicsTextItem::paint(painter, &plain, widget);
  }
  /// A click below the last line belongs to the text too.
  QRectF boundingRect() const override { return QGraphicsTextItem::boundingRect() | scene()->sceneRect(); }
  QPainterPath shape() const override { return QGraphicsItem::shape(); }
  bool contains(const QPointF& point) const override { return boundingRect().contains(point); }
};

/// The editor reaches so many points beyond its lines, for its frame and the caret.
constexpr int editorRim = 3;

/// Qt 6.4 crashes when it pastes then.
bool isClipboardEmpty(QClipboard::Mode mode) {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData(mode);
  return data && data->formats().isEmpty();
}

}  // namespace

TextEditor::TextEditor(QWidget* parent, const RichText& text)
    : QGraphicsView(parent), item_(new FramelessTextItem) {
  scene_.setItemIndexMethod(QGraphicsScene::NoIndex);
  scene_.setSceneRect(0, 0, 1, 1);
  scene_.addItem(item_);
  QTextDocument& document = *item_->document();
  fillTextDocument(document, text);
  document.setUndoRedoEnabled(true);
  item_->setTextInteractionFlags(Qt::TextEditorInteraction);
  item_->setInputMethodHints(Qt::ImhMultiLine);
  item_->setAcceptDrops(false);
  // The item passes neither of these properties on to the object that edits for it.
  for (QObject* child : item_->children())
    if (child->property("acceptRichText").isValid()) control_ = child;
  if (control_) control_->setProperty("acceptRichText", false);
  QTextCursor cursor(&document);
  cursor.movePosition(QTextCursor::End);
  item_->setTextCursor(cursor);

  setScene(&scene_);
  setFrameShape(QFrame::NoFrame);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setAlignment(Qt::AlignLeft | Qt::AlignTop);
  setRenderHint(QPainter::TextAntialiasing);
  item_->setFocus();
  // The menu of the text pastes after its event has ended.
  connect(&document, &QTextDocument::contentsChanged, this, &TextEditor::followChange, Qt::QueuedConnection);
  followChange();
}

RichText TextEditor::text() const {
  return richTextOf(*item_->document());
}

void TextEditor::setLineLength(double length) {
  if (const double units = length * textUnitsPerMillimeter; units != item_->textWidth())
    item_->setTextWidth(units);
}

double TextEditor::depth() const {
  return item_->document()->size().height() / textUnitsPerMillimeter;
}

void TextEditor::place(const QRectF& box) {
  const double scale = box.width() / item_->textWidth();
  const QRect outer = box.toAlignedRect().adjusted(-editorRim, -editorRim, editorRim, editorRim);
  if (outer == geometry() && scale == transform().m11()) return;
  setGeometry(outer);
  setTransform(QTransform::fromScale(scale, scale));
  // A scene that is a little smaller than the view is never scrolled.
  scene_.setSceneRect({QPointF(-editorRim, -editorRim) / scale, QSizeF(outer.size() - QSize(1, 1)) / scale});
  if (control_) control_->setProperty("cursorWidth", int(std::ceil(1.5 / scale)));
}

QRect TextEditor::caretRect() const {
  return inputMethodQuery(Qt::ImCursorRectangle).toRectF().toAlignedRect().translated(pos());
}

TextFont TextEditor::currentFont() const {
  return textFontOf(item_->textCursor().charFormat());
}

TextAlignment TextEditor::currentAlignment() const {
  return textAlignmentOf(item_->textCursor().blockFormat().alignment());
}

void TextEditor::changeFont(const TextFont& from, const TextFont& to, bool orForAll) {
  const QTextCharFormat former = charFormatOf(from);
  QTextCharFormat change = charFormatOf(to);
  for (const int key : change.properties().keys())
    if (change.property(key) == former.property(key)) change.clearProperty(key);
  QTextCursor cursor = item_->textCursor();
  cursor.beginEditBlock();
  if (QTextCursor all = cursor; orForAll && !cursor.hasSelection()) {
    all.select(QTextCursor::Document);
    all.mergeBlockCharFormat(change);
    all.mergeCharFormat(change);
  }
  if (cursor.block().length() == 1) cursor.mergeBlockCharFormat(change);
  cursor.mergeCharFormat(change);
  cursor.endEditBlock();
  item_->setTextCursor(cursor);
  followChange();
}

void TextEditor::setCurrentAlignment(TextAlignment alignment) {
  QTextBlockFormat format;
  format.setAlignment(qtAlignmentOf(alignment));
  item_->textCursor().mergeBlockFormat(format);
  followChange();
}

void TextEditor::insertText(const std::string& text) {
  QTextCursor cursor = item_->textCursor();
  cursor.insertText(QString::fromStdString(text));
  item_->setTextCursor(cursor);
  followChange();
}

void TextEditor::beginTrial() {
  trialCursor_ = item_->textCursor();
  trialSteps_ = item_->document()->availableUndoSteps();
}

void TextEditor::takeBackTrial() {
  QTextDocument& document = *item_->document();
  while (document.availableUndoSteps() > trialSteps_) document.undo();
  document.clearUndoRedoStacks(QTextDocument::RedoStack);
  item_->setTextCursor(trialCursor_);
  followChange();
}

void TextEditor::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape) {
    emit finished();
  } else if (event->matches(QKeySequence::InsertParagraphSeparator)) {
    // Qt would drop an empty line, and all formats behind it.
    insertText("\n");
  } else if (!event->matches(QKeySequence::Paste) || !isClipboardEmpty(QClipboard::Clipboard)) {
    QCoreApplication::sendEvent(&scene_, event);
    followChange();
  }
  // An arrow at the end of the text must not go on to move the element.
  event->accept();
}

void TextEditor::wheelEvent(QWheelEvent* event) {
  event->ignore();
}

bool TextEditor::event(QEvent* event) {
  // Tab is a character here.
  if (event->type() != QEvent::KeyPress) return QGraphicsView::event(event);
  keyPressEvent(static_cast<QKeyEvent*>(event));
  return true;
}

bool TextEditor::viewportEvent(QEvent* event) {
  const auto* mouse = dynamic_cast<const QMouseEvent*>(event);
  if (mouse && mouse->button() == Qt::MiddleButton && isClipboardEmpty(QClipboard::Selection)) return true;
  const bool isHandled = QGraphicsView::viewportEvent(event);
  if (event->type() == QEvent::MouseButtonRelease) emit changed();
  if (event->type() == QEvent::Paint) {
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::Highlight));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
  }
  // No click on the text reaches the page under it.
  const bool isMouse = event->isPointerEvent() && event->type() != QEvent::Wheel;
  if (isMouse) event->accept();
  return isHandled || isMouse;
}

void TextEditor::followChange() {
  cutSurplus();
  // A light text couldn't be read on the paper's white.
  constexpr int lightestOnWhite = 200;
  const QColor ground =
      qGray(toQColor(currentFont().color).rgb()) > lightestOnWhite ? QColor(Qt::gray) : QColor(Qt::white);
  if (backgroundBrush() != ground) setBackgroundBrush(ground);
  emit changed();
}

/// What has just been put in stands before the caret.
void TextEditor::cutSurplus() {
  const int surplus = item_->document()->characterCount() - 1 - mostTextCharacters;
  if (surplus <= 0) return;
  QTextCursor cursor = item_->textCursor();
  const int end = std::max(cursor.position(), surplus);
  const bool splitsPair = item_->document()->characterAt(end - surplus).isLowSurrogate();
  cursor.setPosition(end - surplus - (splitsPair ? 1 : 0));
  cursor.setPosition(end, QTextCursor::KeepAnchor);
  cursor.joinPreviousEditBlock();
  cursor.removeSelectedText();
  cursor.endEditBlock();
}
