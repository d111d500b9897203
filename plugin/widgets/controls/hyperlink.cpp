/*
 * Shows a label that acts as a link, and a dialog that offers two links. Mouse and keys both lead
 * to `open`, which passes the target to the desktop, changes the colour to visited and emits
 * `opened`.
 */
#include "widgets/controls/hyperlink.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionFocusRect>
#include <QUrl>

#include "platform/string_table.h"

CblHyperlink::CblHyperlink(const std::string& text, std::string target)
    : QLabel(QString::fromStdString(text)), target_(std::move(target)) {
  // Otherwise QLabel would guess the format and could interpret markup in the text.
  setTextFormat(Qt::PlainText);
  setForegroundRole(QPalette::Link);
  setCursor(Qt::PointingHandCursor);
  setFocusPolicy(Qt::StrongFocus);
  // Keeps the label from growing beyond its text, so that empty space beside it doesn't react to
  // clicks.
  setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void CblHyperlink::open() {
  QString target = QString::fromStdString(target_);
  bool isFile = QFileInfo(target).isAbsolute();
  // An absolute path is taken as a file. Other targets are completed as typed addresses are, so a
  // bare host name gets the http scheme and passes the test below.
  QUrl address = isFile ? QUrl::fromLocalFile(target) : QUrl::fromUserInput(target);
  if (isFile || address.scheme().startsWith("http")) QDesktopServices::openUrl(address);
  setForegroundRole(QPalette::LinkVisited);
  emit opened();
}

void CblHyperlink::enterEvent(QEnterEvent*) {
  underline(true);
}
void CblHyperlink::leaveEvent(QEvent*) {
  underline(false);
}

void CblHyperlink::underline(bool on) {
  QFont changed = font();
  changed.setUnderline(on);
  setFont(changed);
}

void CblHyperlink::mouseReleaseEvent(QMouseEvent* event) {
  // Acts on the release, so the user can still back out by moving off the label before letting go.
  if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint())) open();
}

void CblHyperlink::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Space || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
    open();
  } else {
    // Passes other keys on, so that the dialog still gets Escape, for example.
    QLabel::keyPressEvent(event);
  }
}

void CblHyperlink::paintEvent(QPaintEvent* event) {
  QLabel::paintEvent(event);
  if (!hasFocus()) return;
  QPainter painter(this);
  QStyleOptionFocusRect option;
  option.initFrom(this);
  style()->drawPrimitive(QStyle::PE_FrameFocusRect, &option, &painter, this);
}

static Node helpLinkDialog(const HelpLink& first, const HelpLink& second) {
  return column({paragraph(1309, first.text), link(1311, first.target, first.target),  //
                 paragraph(1314, second.text), link(1315, second.target, second.target),
                 row({space(), defaultButton(1, stringText(Text::ok))})});
}

CblHelpLinkDialog::CblHelpLinkDialog(QWidget* owner, const std::string& title, const HelpLink& first,
                                     const HelpLink& second)
    : CblDialog(owner, title, helpLinkDialog(first, second)) {}

void CblHelpLinkDialog::onCommand(int id) {
  // Must match the ids of the two links in `helpLinkDialog`. Turned into 1, the id of the OK
  // button, a link's command ends the dialog as that button does.
  if (id == 1311 || id == 1315) id = 1;
  CblDialog::onCommand(id);
}
