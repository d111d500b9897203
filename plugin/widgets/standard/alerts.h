#pragma once

#include <initializer_list>
#include <string>

class QWidget;

/// Silences the message boxes while unattended work runs; calls with true and false are paired.
void suppressAlerts(bool suppress);

// Message boxes with texts of the string table; id 0 is an empty text. They return 1 for OK, 6 for Yes, 7 for
// No, and 0 without showing anything while alerts are suppressed. Their sign follows the caption.

int showAlertByIds(int captionId, int textId, bool yesNo = false, QWidget* owner = nullptr);
int showAlertWithText(int captionId, const std::string& text, bool yesNo = false, QWidget* owner = nullptr);

enum class AlertIcon { stop = 0, information = 1, question = 2, warning = 3 };

/// The buttons from right to left; the first is the one that Enter presses, and they give 1, 2 and 3.
enum class AlertButtons {
  ok = 0,
  okCancel = 1,
  yesNo = 2,
  newCancelOverlapping = 3,
  yesCancelNo = 4,
  retryCancel = 5,
  cancelReplace = 6
};

/// Asks or tells something, with an optional second text below the message. Escape gives 2.
int showAlertDialog(QWidget* owner, AlertIcon icon, const std::string& message,
                    const std::string& detail = {}, AlertButtons buttons = AlertButtons::ok);
