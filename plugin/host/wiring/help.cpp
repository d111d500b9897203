#include "host/wiring/help.h"

#include <QTimer>
#include <QWidget>

#include "mainwindow/help/help_menu.h"
#include "mainwindow/main_workbench.h"
#include "widgets/controls/help_button.h"

void wireHelp(MainWorkbench& workbench) {
  const HelpLinks links;
  setHelpProvider({.has = [links](int topic) { return hasHelp(links, topic); },
                   .show = [links](QWidget& window, int topic) { showHelpMenu(links, topic, window); }});
  const auto add = [&](int id, int topic) {
    if (!hasHelp(links, topic)) return;
    const auto show = [=, &workbench](const CommandCall&) {
      showHelpMenu(links, topic, *workbench.window());
    };
    workbench.commands().add(id, {.run = show, .needs = Needs::nothing});
  };
  add(command::quickStart, help_topic::quickStart);
  add(command::introduction, help_topic::introduction);
  QWidget* window = workbench.window();
  QTimer::singleShot(0, window, [window] { showFirstLaunchMovie(*window); });
}
