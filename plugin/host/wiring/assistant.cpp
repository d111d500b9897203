#include "host/wiring/assistant.h"

#include "mainwindow/assistant/assistant_panel.h"
#include "tonal/ui/gradation/gradation_dialog.h"

void wireAssistant(MainWorkbench& workbench, ToneTools& tones) {
  addAssistant(workbench, [&tones] { GradationDialog(tones, GradationDialog::Mode::assistant).runModal(); });
}
