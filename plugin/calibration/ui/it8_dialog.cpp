#include "calibration/ui/it8_dialog.h"

#include "autodetect/finder/frame_quads.h"
#include "calibration/calibration_steps.h"
#include "calibration/ui/target_grid_tool.h"
#include "calibration/ui/target_sketch.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "settings/preferences.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/progress_window.h"
#include "workbench/correction_dialog.h"

namespace {

enum Item { start = 1010, findTarget = 1012, status = 1246, useWmPro = 1247, sketch = 1264 };
constexpr int tips = 336, position = 41;

Node it8Dialog() {
  return column(
      {control<TargetSketch>(sketch), paragraph(status).atLeast(288, 76),
       check(useWmPro, stringText(Text::useWmProTarget)),
       row({space(), button(cancelCommand, stringText(Text::dialogCancel)), defaultButton(start, "Start")})});
}

bool askToGoOn(TargetDoubt doubt, QWidget* owner) {
  if (doubt == TargetDoubt::noGreyAxis) {
    showAlert(Text::warningCaption, Text::noGreyScaleInReference, owner);
    return false;
  }
  const Text question = doubt == TargetDoubt::unevenPatches ? Text::askUnevenPatches
                        : doubt == TargetDoubt::unevenGreys ? Text::askUnevenGreyScale
                                                            : Text::askUnevenLighting;
  return askYesNo(Text::warningCaption, question, owner) == Answer::yes;
}

/// Makes the new profile the input profile of its kind of scans.
void useCalibration(PreferencesRecord& preferences, const FinishedCalibration& calibration,
                    const ScanMode& mode) {
  const std::string& path = calibration.profilePath;
  if (calibration.kodachrome) {
    preferences.CMS_Profile_Kodachrome = path;
    preferences.Internal_Kodachrome = true;
  } else if (mode.transparency) {
    preferences.Internal_Kodachrome = false;
  }
  if (!mode.transparency) {
    preferences.CMS_Profile_Scan_R = preferences.CMS_Last_Calib_Reflective = path;
  } else if (!calibration.kodachrome) {
    preferences.CMS_Profile_Scan_T = preferences.CMS_Last_Calib_Transperancy = path;
  }
  if (!preferences.CMS_Profile_Internal.empty()) preferences.CMS_Input_to_Internal = InputMatching::profile;
}

class It8Dialog : public CorrectionDialog {
 public:
  It8Dialog(Workbench& bench, const CalibrationLinks& links)
      : CorrectionDialog(bench,
                         {.title = stringText(Text::calibrationTitle), .tips = tips, .position = position}),
        links_(links),
        steps_(bench.picture(), CblIcmProfile(bench.preferences().CMS_Profile_Internal),
               bench.preferences().Special_Limit_Gammaslope, surroundings()),
        grid_(bench),
        gridInUse_(bench.useTool(grid_)) {
    setContent(it8Dialog());
    showDlgItem(*this, useWmPro, bench.picture().isSixteenBit);
    grid_.bringIntoView();
    const bool isAutomatic = bench.preferences().AutoIT8Calib;
    showStatus(stringText(isAutomatic ? Text::automaticCalibration : Text::calibrationInstructions));
    if (isAutomatic) postCommand(findTarget);
  }

  const std::string& newProfile() const { return newProfile_; }

 private:
  void onCommand(int id) override {
    if (id == findTarget) return calibrateAutomatically();
    if (id == start) return calibrate();
    if (id == sketch) return grid_.fitToFrame();
    if (id != useWmPro) return CorrectionDialog::onCommand(id);
    grid_.setKind(isItemChecked(*this, useWmPro) ? TargetKind::wmPro : TargetKind::it8);
    item<TargetSketch>(*this, sketch)->setKind(grid_.kind());
  }

  void calibrateAutomatically() {
    const auto target = steps_.locateTarget();
    if (!target) return showStatus(stringText(Text::calibrationInstructions));
    edit().change([&](FrameSettings& frame) { setFrameFromQuad(frame, *target); });
    calibrate();
  }

  void calibrate() {
    const auto calibration = steps_.calibrate(frame().it8Corners, grid_.kind());
    if (!calibration) return;
    newProfile_ = calibration->profilePath;
    if (const PictureFacts picture = workbench().picture(); !picture.isCameraRaw) {
      workbench().editPreferences(
          [&](PreferencesRecord& preferences) { useCalibration(preferences, *calibration, picture.mode); });
    }
    if (grid_.kind() == TargetKind::it8) {
      showAlertDialog(this, AlertIcon::information, stringText(Text::calibrationSucceeded),
                      stringText(Text::meanDeltaEIs) + formatFixedPoint(calibration->meanDeltaE, 1));
    }
    endDialog(okCommand);
  }

  CalibrationSurroundings surroundings() {
    return {.readArea = [this](const DoubleRect& area) { return readArea(area); },
            .showStatus = [this](const std::string& text) { showStatus(text); },
            .chooseReference = [this](const std::string& folder,
                                      const std::string& name) { return chooseReference(folder, name); },
            .chooseProfile =
                [this](const std::string& folder, const std::string& name) {
                  const std::vector<FileFilter> filters{
                      {stringText(Text::allProfiles), "*.icc;*.icm"}, {"*.icc", "*.icc"}, {"*.icm", "*.icm"}};
                  const std::string& proposal = links_.profileName.empty() ? name : links_.profileName;
                  return showSaveFileDialog(this,
                                            {stringText(Text::saveCalibrationAs), filters, folder, proposal});
                },
            .goesOn = [this](TargetDoubt doubt) { return askToGoOn(doubt, this); },
            .download = links_.download};
  }

  /// The chooser covers this dialog, so it repeats the status, which says why a file is asked for.
  std::optional<std::string> chooseReference(const std::string& folder, const std::string& name) {
    const std::vector<FileFilter> filters{{stringText(Text::referenceFiles), "*.txt;*.it8"},
                                          {stringText(Text::allFiles), "*"}};
    CblDialog reason(nullptr, "", paragraph(0, getDlgItemText(*this, status)));
    return showOpenFileDialog(this, {stringText(Text::chooseReferenceFile), filters, folder, name, &reason});
  }

  std::optional<TargetPicture> readArea(const DoubleRect& area) {
    std::optional<TargetPicture> picture;
    const Outcome outcome =
        runWithProgress(this, {.message = getDlgItemText(*this, status)}, [&](Progress& progress) {
          return attempt([&] { picture = links_.readProfileInput(area, progress); });
        });
    if (outcome.hasFailed()) showError(outcome.reason, this);
    return picture;
  }

  void showStatus(const std::string& text) {
    setDlgItemText(*this, status, text);
    item<QWidget>(*this, status)->repaint();  // the next step may keep this thread for a moment
  }

  const CalibrationLinks& links_;
  CalibrationSteps steps_;
  TargetGridTool grid_;
  ToolScope gridInUse_;
  std::string newProfile_;
};

}  // namespace

std::string runIt8CalibrationDialog(Workbench& workbench, const CalibrationLinks& links) {
  while (workbench.preferences().CMS_Profile_Internal.empty() && links.runOptionsDialog &&
         askYesNo(Text::noteCaption, Text::askForWorkingProfile, workbench.window()) == Answer::yes) {
    links.runOptionsDialog();
  }
  It8Dialog dialog(workbench, links);
  dialog.runModal();
  return dialog.newProfile();
}
