#include "host/wiring/printer_profiling.h"

#include <QApplication>

#include "calibration/printed_target.h"
#include "colormanagement/profiles/profile_writer.h"
#include "dialoglibrary/qt_library.h"
#include "host/wiring/frame_finder.h"
#include "mainwindow/help/help_menu.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "pipeline/source/profile_input.h"
#include "pipeline/steps/color_steps.h"
#include "platform/data_error.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "session/ui/open_picture.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"

namespace {

/// The picture's own profile says best what its numbers mean. A scanner's would spoil a camera file.
CblIcmProfile profileOfScan(const RunOrder& order) {
  const SourceImage& image = order.image;
  const CblIcmProfile scanner(image.isCameraRaw ? "" : order.settings.colors.inputProfile);
  // A scan keeps the calibration that it was first opened with, and the scanner may have a truer one by now.
  const bool prefersScanner =
      order.settings.colors.inputMatching == InputMatching::profile && isOwnInputProfile(image.profile);
  for (const CblIcmProfile& profile :
       {prefersScanner ? scanner : image.profile, image.profile, image.embeddedProfile, scanner}) {
    if (const auto kind = readProfileKind(profile); kind && kind->space == ProfileSpace::rgb) return profile;
  }
  return CblIcmProfile(order.settings.colors.workingProfile);
}

/// Answers the requests of the printer wizard, each of them exactly once.
class PrinterWizardHost : public QObject {
 public:
  explicit PrinterWizardHost(MainWorkbench& workbench) : QObject(&workbench), workbench_(workbench) {
    PreviewFeed& feed = workbench.feed();
    const auto giveUp = [this] { endWaiting(ScanResult::none); };
    connect(&workbench, &MainWorkbench::prescanFinished, this, [this] { endWaiting(ScanResult::opened); });
    connect(&workbench, &MainWorkbench::pictureChanged, this, giveUp);
    connect(&feed, &PreviewFeed::failed, this, giveUp);
    // When the user stops the preview, loading ends and no rendering follows.
    const auto giveUpWhenIdle = [giveUp, &feed] {
      if (feed.isIdle()) giveUp();
    };
    connect(&feed, &PreviewFeed::loadingChanged, this, giveUpWhenIdle, Qt::QueuedConnection);
  }

  void showWizard() {
    const auto queue = [this](const BridgeCallbackMessage& message) {
      QMetaObject::invokeMethod(
          this, [this, message] { serve(message); }, Qt::QueuedConnection);
    };
    const PrinterWizardBlock block{queue, workbench_.window(), "Brightlane",
                                   hasHelp(HelpLinks(), help_topic::profileEditor)};
    qtLibrary().createPrinterWizard(&block);
  }

 private:
  void serve(const BridgeCallbackMessage& message) {
    if (message.code == BridgeEvent::startPrescan) {
      waitsForPreview_ = openScan();
      if (!waitsForPreview_) qtLibrary().signalScanIsFinishedToPrinterWizard(ScanResult::none);
    } else if (message.code == BridgeEvent::startMeasuring) {
      const std::vector<Vector3> lab = measure(message.patches);
      qtLibrary().sentLabToPrinterWizard(lab.data(), std::int32_t(lab.size()));
    } else if (message.code == BridgeEvent::guideMovie) {
      showHelpMenu(HelpLinks(), help_topic::profileEditor, *frontWindow());
    }
  }

  /// Messages belong above the wizard, which stands above the main window.
  QWidget* frontWindow() const {
    return QApplication::activeWindow() ? QApplication::activeWindow() : workbench_.window();
  }

  /// The user always chooses the file, since a photograph that happens to be open would lose its frames.
  bool openScan() {
    const std::string path = chooseImageFile(frontWindow(), workbench_.session());
    return !path.empty() && workbench_.openPicture(path) && checkDepth();
  }

  bool checkDepth() const {
    if (workbench_.picture().isSixteenBit) return true;
    showAlertDialog(
        frontWindow(), AlertIcon::stop, "Dieses Bild hat nur 8 Bit je Farbe.",
        "Bitte scannen Sie das Target mit 48 Bit, und öffnen Sie diese Datei mit dem Assistenten.");
    return false;
  }

  void endWaiting(ScanResult result) {
    if (!std::exchange(waitsForPreview_, false)) return;
    if (result == ScanResult::opened) findTargetFrame(workbench_);
    qtLibrary().signalScanIsFinishedToPrinterWizard(result);
  }

  std::vector<Vector3> measure(const PatchLayout& layout) const {
    std::vector<Vector3> lab;
    if (!checkDepth()) return lab;
    const Outcome outcome = attempt([&] {
      const RunOrder order = workbench_.session().orderFor(workbench_.frame());
      lab = runWithProgress(frontWindow(), {.message = "Target messen...", .compact = true},
                            [&](Progress& progress) {
                              return measureTargetInFrame(order, layout, progress)
                                  .value_or(std::vector<Vector3>(std::size_t(layout.count)));
                            });
    });
    if (outcome.hasFailed()) showError(outcome.reason, frontWindow());
    return lab;
  }

  MainWorkbench& workbench_;
  bool waitsForPreview_ = false;
};

}  // namespace

void wirePrinterProfiling(MainWorkbench& workbench) {
  if (!qtLibrary().isPrinterWizardAvailable()) return;
  auto* host = new PrinterWizardHost(workbench);
  const auto state = [&] {
    return CommandState{.isVisible =
                            workbench.picture().isSixteenBit && !workbench.picture().mode.transparency};
  };
  workbench.commands().add(
      command::printerProfiling,
      {.run = [host](const CommandCall&) { host->showWizard(); }, .needs = Needs::nothing, .state = state});
  workbench.commands().addGuard(
      [&](int id) { return !workbench.endsWindow(id) || qtLibrary().mayEndPrinterWizard(); });
}

std::optional<std::vector<Vector3>> measureTargetInFrame(const RunOrder& order, const PatchLayout& layout,
                                                         Progress& progress) {
  const FrameShape frame{order.frame.frameRect, order.frame.rotationAngle};
  const TargetPicture picture = readProfileInput(order, rotatedBoundingBox(frame), progress);
  const ScanColors colors{profileOfScan(order), order.settings.colors.intent, activeGammaOf(order)};
  try {
    return measureTargetPatchesLab(picture, frame, layout, colors);
  } catch (const DataError& error) {
    throw WorkFailed(fillText(Text::unusableInputProfile, {order.image.path, error.what()}));
  }
}
