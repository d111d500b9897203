#pragma once

#include <string>

#include "mainwindow/palette/palette_links.h"
#include "platform/string_table.h"
#include "widgets/dialog.h"

class MainWorkbench;

constexpr int paletteTips = 367;

/// What the buttons "Öffnen" and "Beenden" say now.
Text openButtonText(const MainWorkbench& workbench, const PaletteLinks& links, bool isAltHeld);
Text quitButtonText(const MainWorkbench& workbench, const PaletteLinks& links);

/// Open, options, quit and scan. Each says what it would do now, with the keys that are held.
class ActionButtons : public CblDialog {
 public:
  ActionButtons(MainWorkbench* workbench, const PaletteLinks* links);

 private:
  void onCommand(int id) override;
  bool onContextMenu(int id, QPoint place) override;

  int commandOf(int id) const;
  std::string outputSymbol() const;
  void showButtons();

  MainWorkbench& workbench_;
  const PaletteLinks& links_;
  bool isOutputCmyk_ = false;
  std::string shownSymbol_;
};
