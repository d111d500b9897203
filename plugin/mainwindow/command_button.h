#pragma once

#include "mainwindow/command_registry.h"
#include "widgets/controls/tool_button.h"
#include "widgets/node.h"

/// A tool button that runs a command and shows its state; the right mouse button opens its menu.
class CommandButton : public CblToolButton {
 public:
  /// With `fixed` the button stands for one way to give the command, wherever it is hit.
  CommandButton(CommandRegistry* commands, int id, std::string art, std::optional<CommandCall> fixed = {});

 private:
  void showState();
  void nextCheckState() override {}
  void mousePressEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

  CommandRegistry& commands_;
  int id_;
  std::string art_, shownArt_;
  QPointF spot_{0.5, 0.5};
};

/// It places such a button in a dialog's description. The dialog need not answer the id.
inline Node commandButton(CommandRegistry& commands, int id, const std::string& art) {
  return control<CommandButton>(id, &commands, id, art);
}
