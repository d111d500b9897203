#include <QMenu>

#include "mainwindow/commands/own_commands.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/preview/zoom_tools.h"
#include "platform/string_table.h"
#include "widgets/standard/notices.h"
#include "widgets/windows/popup.h"

namespace {

void chooseZoom(MainWorkbench& workbench, ZoomPlacer& placer, QPoint place) {
  constexpr int whole = -1;
  PreviewZoom& zoom = workbench.zoom();
  const int present = zoom.percent();
  MenuEntries entries{{whole, stringText(Text::zoomWhole), !zoom.isZoomed()}};
  for (const int percent : zoomChoices(present, zoom.range())) {
    entries.push_back({percent, std::to_string(percent) + "%", percent == present});
  }
  const int chosen = choosePopupEntry(*workbench.window(), place, entries);
  if (chosen == whole) {
    zoom.leaveZoomToFrame();
  } else if (chosen > present) {
    placer.begin(chosen);
  } else if (chosen != 0 && chosen < present) {
    zoom.zoomPreviewOut(chosen);
  }
}

void toggleZoomToFrame(MainWorkbench& workbench) {
  if (workbench.zoom().isZoomed()) return workbench.zoom().leaveZoomToFrame();
  showZoomFunctionsNotice(workbench.window());
  workbench.zoom().zoomPreviewToFrame();
}

}  // namespace

void addZoomCommands(MainWorkbench& workbench) {
  CommandRegistry& commands = workbench.commands();
  const auto placer = std::make_shared<ZoomPlacer>(workbench);
  commands.add(command::zoomChoice, {[&workbench, placer](const CommandCall& call) {
                 chooseZoom(workbench, *placer, call.menuPlace);
               }});
  commands.add(command::zoomToFrame,
               {.run = [&](const CommandCall&) { toggleZoomToFrame(workbench); },
                .state = [&] { return CommandState{.isPressed = workbench.zoom().isZoomed()}; }});
  commands.add(command::maximizePreview,
               {[&](const CommandCall&) { workbench.window()->showMaximized(); }, Needs::nothing});

  commands.addMenuEntries(command::previewMenu, [&commands](QMenu& menu) {
    commands.appendEntry(menu, command::zoomToFrame, stringText(Text::zoomToFrame));
    commands.appendEntry(menu, command::maximizePreview, stringText(Text::maximizePreview));
  });
}
