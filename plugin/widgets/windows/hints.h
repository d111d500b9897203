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
/// `dialogId`. `rule` is asked first, each time any item is pointed at, for texts that depend on
/// the state of the program:
///
///     registerDialogToolTips(*this, paletteTips, [this](int id) -> std::optional<Hint> {
///       if (id == preview && isZoomed()) return Hint{stringText(Text::zoomTip)};
///       return {};
///     });
void registerDialogToolTips(CblDialog& dialog, int dialogId, HintRule rule = {});

/// The hint that `dialog` has for an item now; empty when there is none.
Hint getHintText(const CblDialog& dialog, int id);

/// Call it when a hint may have changed while the pointer rests on its item.
void showChangedHint(const CblDialog& dialog);

/// A row of the table of tool tips, such as one for a state or a part of an item.
Hint getTableHint(int dialogId, int id);

/// It serves a control whose parts have hints of their own, in a dialog with tool tips. Where `hintAt` gives
/// none, the item's is shown.
void setPartHints(QWidget& control, std::function<std::optional<Hint>(QPoint place)> hintAt);

/// While there is one, it stands for every hint of the program: the assistant's instruction.
void setHintOverride(std::optional<Hint> hint);

/// The hint box gets the hint of the control that the mouse comes to, and an empty one when it leaves.
void setHintBox(std::function<void(const Hint&)> show);
