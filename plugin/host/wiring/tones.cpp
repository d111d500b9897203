/*
 * Registers the tonal dialogs and gives them one shared ToneTools object, which holds the links
 * back to the session. Each run builds a new dialog on these tools. The links compute their
 * answers from the current frame when they are called, so nothing in them goes stale when the
 * frame changes.
 */
#include "host/wiring/tones.h"

#include "host/wiring/automatic.h"
#include "mainwindow/main_workbench.h"
#include "pipeline/preview/frame_automatic.h"
#include "pipeline/steps/color_steps.h"
#include "session/session.h"
#include "session/statistics_report.h"
#include "tonal/ui/expert/expert_dialog.h"
#include "tonal/ui/gradation/gradation_dialog.h"
#include "tonal/ui/histogram/histogram_dialog.h"

namespace {

// Gives new settings and leaves the workbench's frame as it is; the caller decides what to do with
// them. The result is empty when the preview has no source picture or when the automatic fails.
std::optional<FrameSettings> withCastRemoved(MainWorkbench& workbench) {
  const PreviewPictures pictures = previewOfWholeFrame(workbench);
  if (!pictures.source) return {};
  std::optional<FrameSettings> frame;
  // What fails here has failed for the preview too, and was told there.
  (void)attempt([&] {
    // The result is assigned only after loading and computing have both succeeded, so a failure
    // leaves it empty. The motifs are loaded inside the attempt for the same reason.
    frame = applyImageAutomatic(workbench.session().orderFor(workbench.frame()), pictures,
                                loadUserMotifs(workbench.appStore()), {.fullCastRemoval = true});
  });
  return frame;
}

ToneLinks toneLinksOf(MainWorkbench& workbench) {
  return {.toneConditions = [&] { return toneConditionsOf(workbench.session().orderFor(workbench.frame())); },
          .greyValue = [&] { return greyValueOf(workbench.session().orderFor(workbench.frame())); },
          .withCastRemoved = [&] { return withCastRemoved(workbench); },
          .statisticsReport = [&] { return statisticsReport(workbench.session()); }};
}

}  // namespace

ToneTools& wireTones(MainWorkbench& workbench) {
  auto& tools =
      *new ToneTools(workbench, workbench.session().toolSwitches().activePoints, toneLinksOf(workbench));
  // Without a member pointer in `inUse` the command never shows as in use, as with the two expert
  // dialogs. The inner closures copy `run` and `inUse`, because these parameters end with the
  // call.
  const auto add = [&](int id, std::function<void()> run, std::uint8_t FrameSettings::*inUse = nullptr) {
    workbench.commands().add(
        id, {.run = [run = std::move(run)](const CommandCall&) { run(); },
             // The brightness of the gradation is the threshold of line art.
             .needs = id == command::gradation ? Needs::correctedFrame : Needs::tonalFrame,
             .isTool = true,
             .state = [&workbench,
                       inUse] { return CommandState{.isInUse = inUse && workbench.frame().*inUse}; }});
  };
  add(
      command::gradation, [&] { GradationDialog(tools).runModal(); }, &FrameSettings::curveChangedFlag);
  add(
      command::histogram, [&] { HistogramDialog(tools).runModal(); }, &FrameSettings::levelsChangedFlag);
  add(command::expertDialog, [&] { ExpertDialog(tools, ExpertDialog::Mode::tones).runModal(); });
  add(command::midtoneDialog, [&] { ExpertDialog(tools, ExpertDialog::Mode::fixpoints).runModal(); });
  return tools;
}
