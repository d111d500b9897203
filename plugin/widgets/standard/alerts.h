#pragma once

#include <string>

#include "platform/string_table.h"

class QWidget;

/// The user's answer names the button that was pressed. Escape, and closing the window, give the harmless
/// one: `cancel` where it is offered, else `no`, else `ok`.
enum class Answer { none, ok, cancel, yes, no, retry, replace, newPage, overlapping };

void showError(Text text, QWidget* owner = nullptr);
void showError(const std::string& text, QWidget* owner = nullptr);

// The sign of these follows the caption: `Text::errorCaption`, `Text::warningCaption` or `Text::noteCaption`.

void showAlert(Text caption, Text text, QWidget* owner = nullptr);
void showAlert(Text caption, const std::string& text, QWidget* owner = nullptr);
[[nodiscard]] Answer askYesNo(Text caption, Text question, QWidget* owner = nullptr);
[[nodiscard]] Answer askYesNo(Text caption, const std::string& question, QWidget* owner = nullptr);

enum class AlertIcon { stop, information, question, warning };

/// The buttons are named from right to left. Enter presses the first; but where the sign warns, `okCancel`
/// and `yesNo` change places, so that Enter gives the harmless answer.
enum class AlertButtons {
  ok,
  okCancel,
  yesNo,
  newCancelOverlapping,
  yesCancelNo,
  retryCancel,
  cancelReplace
};

/// Asks or tells something, with an optional second text below the message.
Answer showAlertDialog(QWidget* owner, AlertIcon icon, const std::string& message,
                       const std::string& detail = {}, AlertButtons buttons = AlertButtons::ok);
