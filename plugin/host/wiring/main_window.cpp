#include "host/wiring/main_window.h"

#include "host/wiring/albums.h"
#include "host/wiring/assistant.h"
#include "host/wiring/automatic.h"
#include "host/wiring/calibration.h"
#include "host/wiring/captions.h"
#include "host/wiring/colors.h"
#include "host/wiring/compact_window.h"
#include "host/wiring/filters.h"
#include "host/wiring/fixed_pipette.h"
#include "host/wiring/frame_finder.h"
#include "host/wiring/help.h"
#include "host/wiring/hot_folders.h"
#include "host/wiring/image_settings.h"
#include "host/wiring/internet.h"
#include "host/wiring/jobs.h"
#include "host/wiring/light_table.h"
#include "host/wiring/negatives.h"
#include "host/wiring/options.h"
#include "host/wiring/print_layout.h"
#include "host/wiring/printer_profiling.h"
#include "host/wiring/printing.h"
#include "host/wiring/proofing.h"
#include "host/wiring/retouch.h"
#include "host/wiring/tones.h"
#include "mainwindow/main_window.h"
#include "mainwindow/palette/control_palette.h"

namespace {

/// One line for each topic; each has its file in this folder.
void wireTopics(MainWorkbench& workbench) {
  wireHelp(workbench);
  PaletteLinks& palette = addControlPalette(workbench);
  wireOptions(workbench, palette);
  wireAutomatic(workbench, palette);
  wireColors(workbench);
  wireFilters(workbench);
  wireCalibration(workbench);
  wireHotFolders(workbench);
  wireInternet(workbench);
  wireFrameFinder(workbench);
  wireRetouch(workbench);
  ToneTools& tones = wireTones(workbench);
  wireAssistant(workbench, tones);
  wireFixedPipette(workbench, tones);
  wireImageSettings(workbench, tones);
  wireNegatives(workbench, palette);
  wireCaptions(workbench);
  AlbumShelf& shelf = wireAlbums(workbench);
  wireFrameCaption(workbench, shelf);
  LightTableLinks& lightTable = wireLightTable(workbench, shelf);
  wireJobs(workbench, palette, lightTable, shelf);
  wirePrinting(workbench, lightTable);
  wirePrintLayout(workbench, lightTable, wireProofing(workbench));
  wireCompactWindow(workbench, palette);
  wirePrinterProfiling(workbench);  // Its question at the end comes last, since a yes counts from then on.
}

}  // namespace

bool runWiredMainWindow(Session& session) {
  return runMainWindow(session, wireTopics);
}
