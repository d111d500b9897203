#pragma once

#include <QIcon>
#include <string>

#include "widgets/dialog.h"

/// How an entry of a combo box looks beside its text.
struct ComboItemStyle {
  bool disabled = false;
  bool bold = false, italic = false;
  QIcon icon = {};
  int indent = 0;  ///< levels, for the folders of a path
};

/// Entries count from 1, as everywhere in a dialog.
void comboSetItemStyle(const CblDialog& dialog, int id, int index, const ComboItemStyle& style);

/// Appends a line between entries; it counts as an entry, and can't be chosen.
void comboAddSeparator(const CblDialog& dialog, int id);
