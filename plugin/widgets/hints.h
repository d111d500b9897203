#pragma once

#include <QRect>
#include <functional>
#include <optional>
#include <string>

#include "widgets/dialog.h"

/// A short explanation of a control, shown as its tool tip and in the hint box of the main window.
struct Hint {
  std::string text;
  bool attention = false;  ///< shown in red
};

using HintRule = std::function<std::optional<Hint>(int id)>;

/// Gives the items of a dialog the hints that the table of tool tips (resources/tooltips.txt) has under
/// `dialogId`. `rule` is asked first, each time one of these items is pointed at, for texts that depend on
/// the state of the program:
///
///     registerDialogToolTips(*this, 367, [this](int id) -> std::optional<Hint> {
///       if (id == 1012 && isZoomed()) return Hint{stringText(26126)};
///       return {};
///     });
void registerDialogToolTips(CblDialog& dialog, int dialogId, HintRule rule = {});

/// The hint that `dialog` has for an item now; empty when there is none.
Hint getHintText(const CblDialog& dialog, int id);

/// The hint box gets the hint of the control that the mouse comes to, and an empty one when it leaves.
void setHintBox(std::function<void(const Hint&)> show);

/// Shows a text of the string table beside `anchor`, which is an area of the screen. The window belongs to
/// `owner`; closing it deletes it. Null for id 0.
QWidget* showHintWindow(QWidget* owner, int stringId, const QRect& anchor);
