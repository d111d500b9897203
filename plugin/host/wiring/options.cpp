#include "host/wiring/options.h"

#include "host/wiring/automatic.h"
#include "host/wiring/internet.h"
#include "mainwindow/options/options_dialog.h"
#include "mainwindow/palette/palette_links.h"
#include "session/session.h"

void wireOptions(MainWorkbench& workbench, const PaletteLinks& palette) {
  const auto run = [&](const CommandCall&) {
    const OptionsLinks links{.runImageAutomatic = [&] { correctFrameIfPossible(workbench); },
                             .showWelcome = welcomeCommand(workbench.appStore()),
                             .isEditingJob = palette.isEditingJob()};
    OptionsDialog(workbench, workbench.session().device(), links).runModal();
  };
  workbench.commands().add(command::options, {.run = run, .needs = Needs::nothing});
}
