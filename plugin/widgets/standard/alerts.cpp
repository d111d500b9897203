#include "widgets/standard/alerts.h"

#include <QApplication>

#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/windows/program_windows.h"

static int suppressed = 0;

void suppressAlerts(bool suppress) {
  suppressed += suppress ? 1 : -1;
}

namespace {

enum Item { thirdButton = 3, firstButton = 1399, messageText = 1400, detailText = 1401, sign = 1402 };

/// String ids of the buttons from right to left; 0 leaves one out.
constexpr int buttonTexts[][3] = {
    {260, 0, 0},      // OK
    {260, 261, 0},    // OK, Abbrechen
    {262, 263, 0},    // Ja, Nein
    {265, 261, 266},  // Neu, Abbrechen, Überlappend
    {262, 261, 263},  // Ja, Abbrechen, Nein
    {264, 261, 0},    // Wiederholen, Abbrechen
    {261, 267, 0},    // Abbrechen, Ersetzen
};

constexpr int iconArt[] = {7185, 7184, 7183, 7186};
constexpr int iconSize = 36;

struct Alert {
  std::string title;
  AlertIcon icon;
  std::string message;
  std::string detail;
  AlertButtons buttons;
};

class AlertDialog : public CblDialog {
 public:
  AlertDialog(QWidget* owner, const Alert& alert)
      : CblDialog(owner, alert.title, describe(alert)),
        cancelIsFirst_(alert.buttons == AlertButtons::cancelReplace) {
    if (alert.detail.empty()) item<QWidget>(*this, messageText)->setMinimumHeight(iconSize);
  }

 private:
  static Node describe(const Alert& alert);

  void onCommand(int id) override {
    if (id == okCommand) return endDialog(1);
    if (id != firstButton && id != thirdButton && id != cancelCommand && id != closeWindowCommand) return;
    int place = id == firstButton ? 1 : id == thirdButton ? 3 : 2;
    endDialog(cancelIsFirst_ ? 3 - place : place);
  }

  bool leavesPicturesOpen() const override { return false; }

  bool cancelIsFirst_;
};

Node AlertDialog::describe(const Alert& alert) {
  Nodes texts = {message(messageText, alert.message)};
  if (!alert.detail.empty()) texts.push_back(message(detailText, alert.detail));

  auto [first, second, third] = buttonTexts[static_cast<int>(alert.buttons)];
  // Escape presses button 2, which must be the one that does no harm.
  bool cancelIsFirst = alert.buttons == AlertButtons::cancelReplace;
  Nodes choices;
  if (third) choices.push_back(button(thirdButton, stringText(third)));
  choices.push_back(space());
  if (second) choices.push_back(button(cancelIsFirst ? firstButton : cancelCommand, stringText(second)));
  choices.push_back(defaultButton(cancelIsFirst ? cancelCommand : firstButton, stringText(first)));

  return column(
      {row({column({picture(sign, iconArt[static_cast<int>(alert.icon)], iconSize)}), column(texts)}),
       row(choices)});
}

/// The stop sign is for what has failed.
AlertIcon iconFor(int captionId, bool asks) {
  constexpr int errorCaption = 100, warningCaption = 500;
  if (captionId == warningCaption) return AlertIcon::warning;
  if (asks) return AlertIcon::question;
  return captionId == errorCaption ? AlertIcon::stop : AlertIcon::information;
}

int ask(QWidget* owner, const Alert& alert) {
  if (!owner) owner = QApplication::activeWindow();
  if (!owner) owner = getOwnerWindow();
  AlertDialog dialog(owner, alert);
  QApplication::beep();
  return dialog.runModal();
}

}  // namespace

int showAlertDialog(QWidget* owner, AlertIcon icon, const std::string& message, const std::string& detail,
                    AlertButtons buttons) {
  return ask(owner, {"Brightlane", icon, message, detail, buttons});
}

int showAlertWithText(int captionId, const std::string& text, bool yesNo, QWidget* owner) {
  if (suppressed != 0) return 0;
  AlertButtons buttons = yesNo ? AlertButtons::yesNo : AlertButtons::ok;
  int answer = ask(owner, {stringText(captionId), iconFor(captionId, yesNo), text, "", buttons});
  if (!yesNo) return 1;
  return answer == 1 ? 6 : 7;
}

int showAlertByIds(int captionId, int textId, bool yesNo, QWidget* owner) {
  return showAlertWithText(captionId, stringText(textId), yesNo, owner);
}
