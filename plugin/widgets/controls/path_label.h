#pragma once

#include <QFontMetrics>
#include <QLabel>
#include <string>

/// Shortens the folder of a path, and the file name only when it must, so that the whole fits `width`.
QString shortenPath(const QString& path, const QFontMetrics& font, int width);

/// Shows a path in the room that there is; the tool tip has the whole.
class CblPathLabel : public QLabel {
 public:
  explicit CblPathLabel(const std::string& path = {});
  QSize sizeHint() const override { return minimumSizeHint(); }
  QSize minimumSizeHint() const override;

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
};
