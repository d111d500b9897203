/*
 * Creates the proofing object as a child of the workbench and ties it to its command, to the
 * preview and to the event loop. A change of the proof setup flows through the signal into the
 * view.
 */
#include "host/wiring/proofing.h"

#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "platform/files/folders.h"
#include "print/ui/proof/proof_dialogs.h"

Proofing& wireProofing(MainWorkbench& workbench) {
  Proofing& proofing = *new Proofing(workbench.appStore(), getProofingFolder(), &workbench);
  workbench.commands().add(
      command::proofingSettings,
      {.run = [&](const CommandCall&) { runProofingSettings(workbench.window(), proofing); },
       .needs = Needs::nothing,
       .state = [&] { return CommandState{.isInUse = proofing.setup().isOn()}; }});
  QObject::connect(&proofing, &Proofing::changed, &workbench, [&] {
    const ProofSetup& setup = proofing.setup();
    workbench.feed().editView([&](PreviewView& view) {
      // With the proof off, an empty profile replaces the reference, so no earlier press stays in
      // the view.
      view.press = setup.isOn() ? setup.reference : CblIcmProfile();
      view.pressIntent = setup.settings.adaptation;
    });
    workbench.commands().refresh();
  });
  // A message about a file that has gone waits until the window stands.
  if (proofing.setup().settings.isActive)
    QMetaObject::invokeMethod(
        &proofing, [&] { proofing.reload(workbench.window()); }, Qt::QueuedConnection);
  return proofing;
}
