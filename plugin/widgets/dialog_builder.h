#pragma once

#include <functional>
#include <vector>

#include "widgets/node.h"

struct DialogItem {
  QWidget* control;
  int id;                           ///< 0 when it has none
  int command;                      ///< its id, or that of its slider
  std::function<void()> take = {};  ///< writes the user's change to the bound field
};
using DialogItems = std::vector<DialogItem>;

/// Makes the controls of `content`, lays them out in `window` and returns them.
DialogItems buildDialog(QWidget& window, const Node& content);

/// Tells where the children of a frame stand: a section or scroll area has a widget of its own for them.
QWidget& bodyOf(QWidget& frame);

/// The dynamic property that says in which row of its dialog a control stands.
inline constexpr char rowProperty[] = "row";
