#include "widgets/controls/path_label.h"

#include <QHelpEvent>
#include <QPainter>
#include <QStyle>
#include <QTextDocument>
#include <QToolTip>
#include <algorithm>

QString shortenPath(const QString& path, const QFontMetrics& font, int width) {
  if (font.horizontalAdvance(path) <= width) return path;
  qsizetype nameStart = path.lastIndexOf('/', -2);
  QString name = path.mid(std::max<qsizetype>(0, nameStart));
  int room = width - font.horizontalAdvance(name);
  QString folder = font.elidedText(path.left(nameStart), Qt::ElideRight, room);
  return folder.isEmpty() ? font.elidedText(name, Qt::ElideMiddle, width) : folder + name;
}

CblPathLabel::CblPathLabel(const std::string& path) : QLabel(QString::fromStdString(path)) {
  setTextFormat(Qt::PlainText);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize CblPathLabel::minimumSizeHint() const {
  return {80, QLabel::minimumSizeHint().height()};
}

bool CblPathLabel::event(QEvent* event) {
  if (event->type() != QEvent::ToolTip) return QLabel::event(event);
  QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), Qt::convertFromPlainText(text()), this);
  return true;
}

void CblPathLabel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  QString shown = shortenPath(text(), fontMetrics(), width());
  style()->drawItemText(&painter, rect(), Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(), shown,
                        foregroundRole());
}
