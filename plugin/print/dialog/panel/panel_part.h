#pragma once

#include "browser/picture_supply.h"
#include "print/dialog/layout_commands.h"
#include "print/ui/printer.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "widgets/windows/hints.h"

/// What the parts of the panel work with. It outlives them.
struct PrintDesk {
  const PrintDialogSetup& setup;
  LayoutEditor& editor;
  LayoutCommands& commands;
  ScreenPictures& pictures;
  CblPrinter& printer;
  PictureSupply supply;
};

/// A part of the print dialog's panel, whose controls can be bound to the settings.
class PanelPart : public CblDialog {
 protected:
  explicit PanelPart(PrintDesk* desk);

  /// The name of the unit; a click on it changes between centimetres and inches.
  Node unitLabel(int id);

  PrintDesk& desk_;
  LayoutEditor& editor_;
  Edit<PrintDialogSettings> settings_;
};
