#include "widgets/standard/alerts.h"

#include <QApplication>
#include <array>

#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/windows/program_windows.h"

namespace {

enum AlertItem { thirdButton = 3, mainButton = 1399, messageText = 1400, detailText = 1401, sign = 1402 };

struct AlertChoice {
  Answer answer = Answer::none;
  Text label = Text::none;
};

/// The buttons stand from right to left.
std::array<AlertChoice, 3> choicesOf(AlertButtons buttons) {
  constexpr AlertChoice ok{Answer::ok, Text::ok}, cancel{Answer::cancel, Text::cancel};
  constexpr AlertChoice yes{Answer::yes, Text::yes}, no{Answer::no, Text::no};
  switch (buttons) {
    case AlertButtons::ok:
      break;
    case AlertButtons::okCancel:
      return {ok, cancel};
    case AlertButtons::yesNo:
      return {yes, no};
    case AlertButtons::newCancelOverlapping:
      return {{{Answer::newPage, Text::newPage}, cancel, {Answer::overlapping, Text::overlapping}}};
    case AlertButtons::yesCancelNo:
      return {yes, cancel, no};
    case AlertButtons::retryCancel:
      return {{{Answer::retry, Text::retry}, cancel}};
    case AlertButtons::cancelReplace:
      return {cancel, {Answer::replace, Text::replace}};
  }
  return {ok};
}

Answer harmlessAnswer(AlertButtons buttons) {
  if (buttons == AlertButtons::ok) return Answer::ok;
  return buttons == AlertButtons::yesNo ? Answer::no : Answer::cancel;
}

constexpr int iconArt[] = {7185, 7184, 7183, 7186};
constexpr int iconSize = 36;

struct Alert {
  std::string title;
  AlertIcon icon;
  std::string message;
  std::string detail;
  AlertButtons buttons;

  /// The first is for Enter. Where the sign warns, something can be lost, and Enter must not do it.
  std::array<AlertChoice, 3> choices() const {
    std::array choices = choicesOf(buttons);
    const bool warns = icon == AlertIcon::warning || icon == AlertIcon::stop;
    if (warns && (buttons == AlertButtons::yesNo || buttons == AlertButtons::okCancel))
      std::swap(choices[0], choices[1]);
    return choices;
  }
  bool beginsHarmlessly() const {
    return buttons != AlertButtons::ok && choices().front().answer == harmlessAnswer(buttons);
  }
};

class AlertDialog : public CblDialog {
 public:
  AlertDialog(QWidget* owner, const Alert& alert)
      : CblDialog(owner, alert.title, describe(alert)),
        choices_(alert.choices()),
        active_(choices_[alert.beginsHarmlessly() ? 1 : 0].answer),
        answer_(harmlessAnswer(alert.buttons)) {
    // Work in the background also reports while the user types.
    const QWidget* focused = QApplication::focusWidget();
    if (focused && focused->testAttribute(Qt::WA_InputMethodEnabled)) ignoreKeysUntilPause();
    if (alert.detail.empty()) item<QWidget>(*this, messageText)->setMinimumHeight(iconSize);
  }

  Answer answer() const { return answer_; }

 private:
  static Node describe(const Alert& alert);

  void onCommand(int id) override {
    if (id == okCommand || id == mainButton) {
      answer_ = active_;
    } else if (id == thirdButton) {
      answer_ = choices_.back().answer;
    } else if (id != cancelCommand && id != closeWindowCommand) {
      return;
    }
    endDialog(id);
  }

  bool leavesPicturesOpen() const override { return false; }

  std::array<AlertChoice, 3> choices_;
  Answer active_;  ///< that of the main button
  Answer answer_;
};

Node AlertDialog::describe(const Alert& alert) {
  Nodes texts = {message(messageText, alert.message)};
  if (!alert.detail.empty()) texts.push_back(message(detailText, alert.detail));

  const auto [first, second, third] = alert.choices();
  // Escape presses `cancelCommand`, which must be the button that does no harm.
  const bool cancelIsFirst = alert.beginsHarmlessly();
  Nodes choices;
  if (third.label != Text::none) choices.push_back(button(thirdButton, stringText(third.label)));
  choices.push_back(space());
  if (second.label != Text::none)
    choices.push_back(button(cancelIsFirst ? mainButton : cancelCommand, stringText(second.label)));
  choices.push_back(defaultButton(cancelIsFirst ? cancelCommand : mainButton, stringText(first.label)));

  return column(
      {row({column({picture(sign, iconArt[static_cast<int>(alert.icon)], iconSize)}), column(texts)}),
       row(choices)});
}

/// The stop sign is for what has failed.
AlertIcon iconFor(Text caption, bool asks) {
  if (caption == Text::noteCaption) return asks ? AlertIcon::question : AlertIcon::information;
  return caption == Text::errorCaption && !asks ? AlertIcon::stop : AlertIcon::warning;
}

Answer ask(QWidget* owner, const Alert& alert) {
  if (!owner) owner = QApplication::activeWindow();
  if (!owner) owner = getOwnerWindow();
  AlertDialog dialog(owner, alert);
  QApplication::beep();
  dialog.runModal();
  return dialog.answer();
}

}  // namespace

Answer showAlertDialog(QWidget* owner, AlertIcon icon, const std::string& message, const std::string& detail,
                       AlertButtons buttons) {
  return ask(owner, {"Brightlane", icon, message, detail, buttons});
}

void showError(Text text, QWidget* owner) {
  showAlert(Text::errorCaption, text, owner);
}

void showError(const std::string& text, QWidget* owner) {
  showAlert(Text::errorCaption, text, owner);
}

void showAlert(Text caption, Text text, QWidget* owner) {
  showAlert(caption, stringText(text), owner);
}

void showAlert(Text caption, const std::string& text, QWidget* owner) {
  ask(owner, {stringText(caption), iconFor(caption, false), text, "", AlertButtons::ok});
}

Answer askYesNo(Text caption, Text question, QWidget* owner) {
  return askYesNo(caption, stringText(question), owner);
}

Answer askYesNo(Text caption, const std::string& question, QWidget* owner) {
  return ask(owner, {stringText(caption), iconFor(caption, true), question, "", AlertButtons::yesNo});
}
