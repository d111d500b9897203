#pragma once

#include <QLabel>
#include <string>

#include "widgets/dialog.h"

/// A text that opens a web address or a file when it is clicked, or with the space or Enter key.
class CblHyperlink : public QLabel {
  Q_OBJECT
 public:
  CblHyperlink(const std::string& text, std::string target);
  /// Opens the target and shows the link as visited from then on.
  void open();

 signals:
  void opened();

 protected:
  void enterEvent(QEnterEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void underline(bool on);

  std::string target_;
};

struct HelpLink {
  std::string text;    ///< says what there is to find
  std::string target;  ///< is shown as the link
};

/// Leads to two places for help. Choosing a link opens it and closes the dialog.
class CblHelpLinkDialog : public CblDialog {
 public:
  CblHelpLinkDialog(QWidget* owner, const std::string& title, const HelpLink& first, const HelpLink& second);

 private:
  void onCommand(int id) override;
};
