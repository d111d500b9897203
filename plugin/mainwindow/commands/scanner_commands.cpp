#include "mainwindow/commands/scanner_commands.h"

#include "mainwindow/main_workbench.h"
#include "pipeline/run_order.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "settings/stores/window_records.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/notices.h"
#include "widgets/windows/popup.h"
#include "workbench/preview_transform.h"

namespace {

constexpr int focusCursor = 226;
constexpr int sourceOptionCount = 4;

/// Takes one click on the preview.
class PointPicker : public PreviewTool {
 public:
  void begin(MainWorkbench& workbench, std::function<void(QPointF position)> picked) {
    picked_ = std::move(picked);
    scope_ = {};
    scope_ = workbench.useTool(*this);
  }
  void release(const PreviewPointer& pointer) override {
    cancel();
    picked_(pointer.position);
  }
  bool cancel() override { return bool(std::exchange(scope_, {})); }
  QCursor cursor(const PreviewPointer&) const override { return artworkCursor(focusCursor); }

 private:
  std::function<void(QPointF)> picked_;
  ToolScope scope_;
};

class ScannerCommands : public QObject {
 public:
  ScannerCommands(MainWorkbench& workbench, std::function<const DeviceDescription&()> device)
      : QObject(&workbench), workbench_(workbench), device_(std::move(device)) {
    addSwitches();
    addPasses();
    addSourceChoices();
    add(
        command::focus, [this] { return controls().focus != ScannerControls::Focus::none; },
        [this] { return frame().focusMode != FocusMode::none; },
        [this](const CommandCall& call) { chooseFocus(call.menuPlace); },
        [this] { return controls().focus != ScannerControls::Focus::automatic; });
    add(
        command::scannerDustRemoval, [this] { return !dustModes().empty(); },
        [this] { return findDustMode() != dustModes().end(); },
        [this](const CommandCall& call) { chooseDustMode(call.menuPlace); },
        [this] { return dustModes().size() > 1; });
  }

 private:
  using Question = std::function<bool()>;

  const ScannerControls& controls() const { return device_().controls; }
  const FrameSettings& frame() const { return workbench_.frame(); }
  Question offers(bool ScannerControls::*flag) const {
    return [this, flag] { return controls().*flag; };
  }

  void add(int id, Question isOffered, Question isOn, std::function<void(const CommandCall&)> run,
           Question opensMenu = {}) {
    const auto state = [=] {
      const bool isVisible = isOffered();
      return CommandState{.isVisible = isVisible,
                          .isInUse = isVisible && isOn && isOn(),
                          .opensMenu = isVisible && opensMenu && opensMenu()};
    };
    workbench_.commands().add(id, {.run = std::move(run), .isTool = true, .state = state});
  }

  void addFrameSwitch(int id, bool ScannerControls::*flag, std::uint8_t FrameSettings::*field) {
    add(
        id, offers(flag), [this, field] { return frame().*field != 0; },
        [this, field](const CommandCall&) {
          workbench_.editFrame([field](FrameSettings& frame) { frame.*field = !(frame.*field); });
        });
  }

  void addSwitches() {
    addFrameSwitch(command::lampBrightness, &ScannerControls::lampBrightness, &FrameSettings::useCalibration);
    addFrameSwitch(command::grainReduction, &ScannerControls::grainReduction,
                   &FrameSettings::toolButtonState);
    add(
        command::scannerCalibration, offers(&ScannerControls::calibration),
        [this] { return workbench_.preferences().Internal_Calibration; },
        [this](const CommandCall&) {
          workbench_.editPreferences(
              [](PreferencesRecord& changed) { changed.Internal_Calibration ^= true; });
        });
  }

  /// Several exposures exclude several samples and six colours.
  void addPasses() {
    add(
        command::multiSampling, [this] { return !device_().multiSamplingPasses.empty(); },
        [this] { return frame().multiSamplingLevel != 0; },
        [this](const CommandCall& call) {
          const int levels = int(device_().multiSamplingPasses.size()) + 1;
          workbench_.editFrame([&](FrameSettings& frame) {
            frame.multiSamplingLevel =
                (frame.multiSamplingLevel + (call.hasShift() ? levels - 1 : 1)) % levels;
            if (frame.multiSamplingLevel) frame.multiExposure = 0;
          });
        });
    add(
        command::multiExposure,
        [this] { return device_().exposures > 0 && workbench_.picture().mode.transparency; },
        [this] { return frame().multiExposure != 0; }, [this](const CommandCall&) { toggleMultiExposure(); });
    add(
        command::sixColors, [this] { return controls().sixColors && isColorFrame(frame()); },
        [this] { return frame().toolButtonCounter != 0; },
        [this](const CommandCall&) {
          workbench_.editFrame([](FrameSettings& frame) {
            frame.toolButtonCounter = !frame.toolButtonCounter;
            if (frame.toolButtonCounter) frame.multiExposure = 0;
          });
        });
  }

  void toggleMultiExposure() {
    if (!frame().multiExposure && controls().exposuresUntested)
      workbench_.showNoticeUnless(&PreferencesRecord::DontWarn_UntestMultExpos, Text::multiExposureUntested);
    workbench_.editFrame([](FrameSettings& frame) {
      frame.multiExposure = !frame.multiExposure;
      if (frame.multiExposure) frame.toolButtonCounter = frame.multiSamplingLevel = 0;
    });
  }

  void addSourceChoices() {
    TaggedRecordFile& store = workbench_.appStore();
    add(command::sourceOption, offers(&ScannerControls::sourceOption), {},
        [this, &store](const CommandCall& call) {
          const int step = call.hasShift() ? sourceOptionCount - 1 : 1;
          storeTdemToolState(store, (loadTdemToolState(store) + step) % sourceOptionCount);
          workbench_.runPrescan();
        });
    add(
        command::filmFormat, offers(&ScannerControls::filmFormat),
        [&store] { return loadTmffToolState(store) != 0; },
        [this, &store](const CommandCall&) {
          storeTmffToolState(store, !loadTmffToolState(store));
          workbench_.runPrescan();
        });
    add(command::stripOffset, offers(&ScannerControls::stripOffset), {}, [this](const CommandCall&) {
      if (!picker_.cancel()) picker_.begin(workbench_, [this](QPointF) { workbench_.runPrescan(); });
    });
  }

  void chooseFocus(QPoint place) {
    const int present = int(frame().focusMode), highest = int(controls().focus);
    int chosen = present % 2 == 0 ? 1 : 0;
    if (controls().focus != ScannerControls::Focus::automatic) {
      MenuEntries entries;
      for (int mode = 0; mode <= highest; ++mode) {
        entries.push_back({mode + 1,
                           stringText(mode == 0 ? Text::off : textAfter(Text::autofocusCentered, mode - 1)),
                           mode == present});
      }
      chosen = choosePopupEntry(*workbench_.window(), place, entries) - 1;
      if (chosen < 0) return;
    }
    workbench_.editFrame([=](FrameSettings& frame) { frame.focusMode = FocusMode(chosen); });
    if (chosen != 0) showPrescanAutofocusNotice(workbench_.window());
    if (frame().focusMode < FocusMode::autoAtPoint) return;
    picker_.begin(workbench_, [this](QPointF position) {
      const DoubleRect pixel =
          imageRectBetween(position, position + QPointF(1, 1), workbench_.preview().geometry);
      workbench_.editFrame([&](FrameSettings& frame) { frame.focusPoint = pixel; });
    });
  }

  const std::vector<ScannerDustMode>& dustModes() const {
    return workbench_.picture().mode.transparency ? controls().filmDustModes : controls().printDustModes;
  }

  std::vector<ScannerDustMode>::const_iterator findDustMode() const {
    return std::ranges::find(dustModes(), int(frame().defectRemovalMode), &ScannerDustMode::id);
  }

  void chooseDustMode(QPoint place) {
    if (frame().keepInfrared) return workbench_.commands().post(command::dustRemovalDialog);
    const int present = int(frame().defectRemovalMode);
    int chosen = findDustMode() == dustModes().end() ? dustModes().front().id : 0;
    if (dustModes().size() > 1) {
      MenuEntries entries{{1, stringText(Text::off), present == 0}};
      for (const auto& [id, name] : dustModes()) entries.push_back({id + 1, name, id == present});
      chosen = choosePopupEntry(*workbench_.window(), place, entries) - 1;
      if (chosen < 0) return;
    }
    workbench_.editFrame([=](FrameSettings& frame) { frame.defectRemovalMode = DefectRemovalMode(chosen); });
    if (chosen != 0)
      showNoticeOnce(workbench_.window(), "WECI", firstUserRecordId, stringText(Text::iceNeedsColorFilm));
  }

  MainWorkbench& workbench_;
  std::function<const DeviceDescription&()> device_;
  PointPicker picker_;
};

/// The preview doesn't show dust removal, so the button has to say that it is on.
std::string dustRemovalHint(DefectRemovalMode mode, bool hasInfrared) {
  if (mode == DefectRemovalMode::layers) return stringText(Text::dustBySoftwareHint);
  if (mode == DefectRemovalMode::infraredAutomatic) return stringText(Text::dustByInfraredHint);
  if (mode == DefectRemovalMode::infraredLayers) return stringText(Text::dustByInfraredLayersHint);
  return hasInfrared ? stringText(Text::infraredRemovalTip) : "";
}

}  // namespace

void addScannerCommands(MainWorkbench& workbench, std::function<const DeviceDescription&()> device) {
  new ScannerCommands(workbench, std::move(device));
}

DefectRemovalMode nextDustRemovalMode(DefectRemovalMode mode, bool hasInfrared, bool isRaw) {
  using DefectRemovalMode::layers, DefectRemovalMode::infraredAutomatic, DefectRemovalMode::infraredLayers;
  if (!hasInfrared) return isRaw || mode == layers ? DefectRemovalMode::off : layers;
  if (mode == infraredLayers) return DefectRemovalMode::off;
  return mode == infraredAutomatic ? infraredLayers : infraredAutomatic;
}

void addDustRemovalSwitch(MainWorkbench& workbench) {
  const auto goOn = [&workbench](const CommandCall&) {
    workbench.editFrame([&](FrameSettings& frame) {
      frame.defectRemovalMode =
          nextDustRemovalMode(frame.defectRemovalMode, workbench.picture().hasInfrared, isUnprocessed(frame));
    });
  };
  const auto state = [&workbench] {
    const FrameSettings& frame = workbench.frame();
    const bool hasInfrared = workbench.picture().hasInfrared;
    return CommandState{.isEnabled = !frame.keepInfrared && (hasInfrared || !isUnprocessed(frame)),
                        .isInUse = frame.defectRemovalMode != DefectRemovalMode::off,
                        .art = hasInfrared ? "dust-removal-infrared" : "",
                        .hint = dustRemovalHint(frame.defectRemovalMode, hasInfrared)};
  };
  workbench.commands().add(command::dustRemoval, {.run = goOn, .isTool = true, .state = state});
}
