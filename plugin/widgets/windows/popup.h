#pragma once

#include <QIcon>
#include <QPoint>
#include <string>
#include <vector>

class QWidget;

/// An entry of a menu; `{}` is a line between entries.
struct MenuEntry {
  int id = 0;
  std::string text = {};
  bool checked = false;
  bool enabled = true;
  QIcon icon = {};
  std::vector<MenuEntry> entries = {};  ///< of a sub-menu
};
using MenuEntries = std::vector<MenuEntry>;

/// Shows a menu below `anchor`, or at a point of the screen, and returns the id of the chosen entry; 0 when
/// there is none.
///
///     int chosen = choosePopupEntry(*findItem(zoom), {{fit, "Einpassen"}, {}, {full, "100 %", isFull}});
int choosePopupEntry(QWidget& anchor, const MenuEntries& entries);
int choosePopupEntry(QWidget& owner, QPoint place, const MenuEntries& entries);
