#include "host/wiring/filters.h"

#include "mainwindow/main_workbench.h"
#include "sharpen/ui/contrast_dialog.h"
#include "sharpen/ui/sharpen_dialog.h"

void wireFilters(MainWorkbench& workbench) {
  workbench.commands().add(command::filterDialog,
                           {.run =
                                [&](const CommandCall& call) {
                                  if (SharpenDialog(workbench).runModal() != okCommand && call.takeBack)
                                    call.takeBack();
                                },
                            .needs = Needs::tonalFrame});
  workbench.commands().add(
      command::adaptiveContrast,
      {.run = [&](const CommandCall&) { ContrastDialog(workbench).runModal(); },
       .needs = Needs::tonalFrame,
       .isTool = true,
       .state = [&] { return CommandState{.isInUse = workbench.frame().adaptiveContrastOn != 0}; }});
}
