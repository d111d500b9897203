#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/string_table.h"
#include "print/dialog/layout_commands.h"

/// An entry of the page's context menu; `{}` is a line between entries.
struct PageMenuEntry {
  Text text = Text::none;
  bool isEnabled = true;
  std::function<void()> run = {};
};

std::vector<PageMenuEntry> pageMenuEntries(LayoutEditor& editor, LayoutCommands& commands,
                                           CblPageCanvas& canvas, TaggedRecordFile& appStore);
void showPageMenu(QWidget& owner, QPoint place, const std::vector<PageMenuEntry>& entries);

/// Offers the whole page and the steps above it, below `button`.
void showZoomMenu(QWidget& button, CblPageCanvas& canvas);
