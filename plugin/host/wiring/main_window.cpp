#include "host/wiring/main_window.h"

#include "host/wiring/tones.h"
#include "mainwindow/main_window.h"
#include "mainwindow/palette/control_palette.h"

namespace {

/// One line for each topic; each has its file in this folder.
void wireTopics(MainWorkbench& workbench) {
  [[maybe_unused]] PaletteLinks& palette = addControlPalette(workbench);
  wireTones(workbench);
}

}  // namespace

bool runWiredMainWindow(Session& session) {
  return runMainWindow(session, wireTopics);
}
