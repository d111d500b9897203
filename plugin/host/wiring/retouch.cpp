/*
 * Registers the commands for dust, red eyes and cloning, each of which runs a modal dialog on the
 * workbench's current frame. Two things live on beside the commands: an overlay that draws the
 * outline of an open red-eye dialog, and a timer that checks the clone strokes once the frame has
 * come to rest. The closures are called long after the wiring has returned, so they hold the
 * workbench by reference and copy or share the rest.
 */
#include "host/wiring/retouch.h"

#include <QApplication>
#include <QPointer>

#include "mainwindow/commands/scanner_commands.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/tool_stack.h"
#include "pipeline/steps/dust_step.h"
#include "platform/string_table.h"
#include "retouch/ui/clone/clone_dialog.h"
#include "retouch/ui/clone/clone_guard.h"
#include "retouch/ui/dust/dust_dialog.h"
#include "retouch/ui/red_eye_dialog.h"
#include "session/session.h"

namespace {

/// A frame counts as moved when nothing has changed for so long.
constexpr std::chrono::milliseconds frameAtRest{600};

CommandState dustDialogState(const FrameSettings& frame, bool hasInfrared) {
  const bool isInfrared = frame.defectRemovalMode == DefectRemovalMode::infraredLayers;
  // An unprocessed frame rules out only the software layers; infrared layers stay open to the
  // dialog. Line art and a kept infrared channel close it in both modes.
  const bool hasLayers =
      isInfrared || (frame.defectRemovalMode == DefectRemovalMode::layers && !isUnprocessed(frame));
  return {.isEnabled = hasLayers && !isLineArt(frame) && !frame.keepInfrared,
          .hint = hasInfrared ? stringText(Text::infraredDialogTip) : ""};
}

void wireDust(MainWorkbench& workbench) {
  addDustRemovalSwitch(workbench);
  const auto takeRoad = [&] { return dustRoadOf(workbench.session().orderFor(workbench.frame())); };
  workbench.commands().add(
      command::dustRemovalDialog,
      {.run = [&workbench, takeRoad](const CommandCall&) { DustDialog(workbench, takeRoad).runModal(); },
       .isTool = true,
       .state = [&] { return dustDialogState(workbench.frame(), workbench.picture().hasInfrared); }});
}

void wireRedEyes(MainWorkbench& workbench) {
  // Shared by the command, which sets it, and the overlay, which reads it at each painting. The
  // dialog itself lives on the stack of the command.
  const auto open = std::make_shared<QPointer<RedEyeDialog>>();
  const auto hasMask = [&] { return workbench.frame().redEyeMaskName[0] != 0; };
  const auto run = [&workbench, open, hasMask](const CommandCall&) {
    // The notice doesn't end the command: the dialog opens without a mask too.
    if (!hasMask()) workbench.showNoticeUnless(&PreferencesRecord::DontWarn_No_Red_Eye, Text::noRedEyeArea);
    RedEyeDialog dialog(workbench);
    *open = &dialog;
    dialog.runModal();
    // Cleared before the repaint, so that the overlay finds no dialog and the outline goes.
    open->clear();
    workbench.repaintTools();
  };
  const auto state = [&workbench, hasMask] {
    const bool isColor = isColorFrame(workbench.frame());
    return CommandState{.isEnabled = isColor, .isInUse = isColor && hasMask()};
  };
  workbench.commands().add(command::redEyes,
                           {.run = run, .needs = Needs::tonalFrame, .isTool = true, .state = state});
  workbench.tools().addOverlay([&workbench, open](QPainter& painter, double) {
    if (!*open) return;
    (*open)->drawOutline(painter);
    workbench.tools().stepFrameAnimation();
  });
}

void guardCloneStrokes(MainWorkbench& workbench) {
  auto* timer = new QTimer(&workbench);
  timer->setInterval(frameAtRest);
  // Each change starts the interval anew. With changes at 0 and 400 ms the timeout comes at 1000
  // ms, not at 600.
  QObject::connect(&workbench, &Workbench::frameChanged, timer, qOverload<>(&QTimer::start));
  QObject::connect(timer, &QTimer::timeout, [&workbench, timer, guard = CloneGuard(workbench)]() mutable {
    // The timer keeps running here, so the check is tried again after another interval, until no
    // button is held and no command runs.
    if (QApplication::mouseButtons() != Qt::NoButton || workbench.commands().isRunning()) return;
    // Stopped before the check: a frame change during the check can then start the timer again
    // without being cancelled afterwards.
    timer->stop();
    guard.check();
  });
  // The first check needs no change of the frame.
  timer->start();
}

void wireCloning(MainWorkbench& workbench) {
  workbench.commands().add(
      command::cloning,
      {.run = [&](const CommandCall&) { CloneDialog(workbench).runModal(); },
       .needs = Needs::tonalFrame,
       .isTool = true,
       .state = [&] { return CommandState{.isInUse = workbench.frame().cloneStrokesActive != 0}; }});
  guardCloneStrokes(workbench);
}

}  // namespace

void wireRetouch(MainWorkbench& workbench) {
  wireDust(workbench);
  wireRedEyes(workbench);
  wireCloning(workbench);
}
