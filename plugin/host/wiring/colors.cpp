#include "host/wiring/colors.h"

#include "autodetect/six_sectors.h"
#include "colorcorrection/color_layers.h"
#include "colorcorrection/sector_presets.h"
#include "colorcorrection/ui/global/global_dialog.h"
#include "colorcorrection/ui/grey/grey_dialog.h"
#include "colorcorrection/ui/masks/mask_outline.h"
#include "colorcorrection/ui/selective/selective_dialog.h"
#include "host/wiring/automatic.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/tool_stack.h"
#include "pipeline/preview/preview_renderer.h"
#include "platform/error_log.h"
#include "platform/record_text.h"
#include "session/session.h"
#include "tonal/frame_place.h"

namespace {

/// The preview as it would be with this frame alone. The renderer keeps what is dear from call to call.
class TrialPreview {
 public:
  explicit TrialPreview(const MainWorkbench& workbench) : workbench_(workbench) {}

  std::optional<RgbColor> colorAt(const FrameSettings& frame, Point position) {
    const auto preview = render(frame);
    const auto colors = preview ? preview->readColor(position, 0) : std::nullopt;
    return colors ? std::optional(colors->after) : std::nullopt;
  }

  std::optional<std::array<int, 6>> measureSectors(const FrameSettings& frame) {
    PreviewPictures pictures;
    if (!showsWholeFrame(workbench_.preview().geometry, frame)) {
      pictures = hiddenPreviewOf(workbench_, frame);
    } else if (const auto preview = render(frame)) {
      pictures = preview->pictures;
    }
    if (!pictures.corrected) return {};
    return measureSixSectorValues(*pictures.corrected, pictures.geometry, frame);
  }

 private:
  /// It gives nothing after a failure, which the real preview has met and told already.
  std::optional<RenderedPreview> render(const FrameSettings& frame) {
    std::optional<RenderedPreview> rendered;
    if (workbench_.preview().isEmpty()) return rendered;
    Progress progress;
    (void)attempt([&] {
      rendered = renderer_.render(workbench_.feed().loaded(), workbench_.session().orderFor(frame), {frame},
                                  {}, progress);
    });
    return rendered;
  }

  const MainWorkbench& workbench_;
  PreviewRenderer renderer_;
};

void runSelectiveCorrectionDialog(MainWorkbench& workbench, SelectiveView& view) {
  TrialPreview trial(workbench);
  SelectiveCorrectionDialog(
      workbench, view,
      {.colorAt = std::bind_front(&TrialPreview::colorAt, &trial),
       .measureSixSectorValues = std::bind_front(&TrialPreview::measureSectors, &trial)})
      .runModal();
}

void drawLayerMask(QPainter& painter, MainWorkbench& workbench) {
  const std::string name = textFromField(currentLayer(workbench.frame().colorLayers).maskName);
  if (name.empty() || !isColorFrame(workbench.frame())) return;
  if (const auto mask = findMask(workbench.deviceStore(), workbench.appStore(), name)) {
    drawMaskOutline(painter, *mask, maskPlacementOnPreview(workbench));
    workbench.tools().stepFrameAnimation();
  }
}

CommandState stateForColors(const FrameSettings& frame, bool isInUse) {
  return {.isEnabled = isColorFrame(frame), .isInUse = isInUse && isColorFrame(frame)};
}

CommandState greyState(MainWorkbench& workbench) {
  const auto settings = loadGreyConversionSettings(workbench.deviceStore(), workbench.appStore());
  const bool isActive = GreyConversion(settings).isGreyConversionActive();
  return {.isEnabled = !workbench.session().device().isGrey,
          .isInUse = isActive && workbench.preferences().Special_Colour_Filter == 0};
}

}  // namespace

void wireColors(MainWorkbench& workbench) {
  if (!installFactorySectorPresets(workbench.appStore())) {
    writeErrorLog("The factory presets of the selective correction could not be stored.");
  }
  const auto addTool = [&](int id, std::function<void()> run, std::function<CommandState()> state) {
    workbench.commands().add(id, {.run = [run](const CommandCall&) { run(); },
                                  .needs = Needs::tonalFrame,
                                  .isTool = true,
                                  .state = state});
  };
  addTool(
      command::globalColor,
      [&workbench, stepSize = std::make_shared<int>()] {
        GlobalCorrectionDialog(workbench, *stepSize).runModal();
      },
      [&] { return stateForColors(workbench.frame(), hasGlobalCorrection(workbench.frame())); });
  addTool(
      command::selectiveColor,
      [&workbench, view = std::make_shared<SelectiveView>()] {
        runSelectiveCorrectionDialog(workbench, *view);
      },
      [&] { return stateForColors(workbench.frame(), hasSelectiveCorrection(workbench.frame())); });
  addTool(
      command::greyConversion,
      [&] {
        runGreyConversionDialog(workbench,
                                std::bind_front(&PreviewFeed::tryGreyConversion, &workbench.feed()));
      },
      [&] { return greyState(workbench); });
  workbench.tools().addOverlay([&](QPainter& painter, double) { drawLayerMask(painter, workbench); });
}
