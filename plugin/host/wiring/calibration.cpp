#include "host/wiring/calibration.h"

#include "calibration/ui/it8_dialog.h"
#include "cameraraw/camera_raw_reader.h"
#include "colormanagement/profiles/profile_list.h"
#include "colormanagement/profiles/profile_writer.h"
#include "host/wiring/internet.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_zoom.h"
#include "pipeline/source/profile_input.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "session/session.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"

namespace {

/// A camera's files find their profile by its name alone, and the user may have chosen another.
void giveToCamera(const std::string& profile, const std::string& fileName, QWidget* owner) {
  const std::string own = joinPath(getColorDirectory(), fileName);
  const std::string question =
      "Für diese Kamera gibt es schon ein Profil. Soll von jetzt an das neue gelten? Bilder, die Sie schon "
      "korrigiert haben, behalten ihres.";
  if (profile == own || (fileExists(own) && askYesNo(Text::noteCaption, question, owner) != Answer::yes))
    return;
  if (!writeFile(own, CblIcmProfile(profile).readWholeProfile()))
    showError("Das Profil \"" + own + "\" konnte nicht gespeichert werden.", owner);
}

/// The target itself gets it in any case. It may have been saved over the former one, which the preview can't
/// tell.
void showNewProfile(MainWorkbench& workbench, const std::string& path) {
  const CblIcmProfile profile(path);
  if (workbench.picture().isCameraRaw) {
    workbench.session().assignProfile({ProfileAssignment::Kind::embedded, profile});
  } else if (workbench.preferences().CMS_Input_to_Internal == InputMatching::profile) {
    // Scans bring a profile of their own along only if their target does. Photographs keep theirs.
    using enum ProfileAssignment::Kind;
    const auto usual = workbench.session().image().embeddedProfile.isValid() ? other : embedded;
    workbench.editPreferences([&](PreferencesRecord& changed) {
      changed.Special_preferredProfileKind_mismatch = std::int32_t(usual);
    });
    workbench.session().assignProfile({other, profile});
  }
  workbench.runPrescan();
}

void calibrate(MainWorkbench& workbench) {
  CalibrationLinks links;
  links.download = referenceDownload();
  links.readProfileInput = [&](const DoubleRect& area, Progress& progress) {
    RunOrder order = askOnInterface([&] { return workbench.session().orderFor(workbench.frame()); });
    // The new profile takes the sensor's colours, without what leads from there to others.
    order.image.raw.camera.hasValidCameraProfile = false;
    return readProfileInput(std::move(order), area, progress);
  };
  if (const SourceImage& image = workbench.session().image(); image.isCameraRaw)
    links.profileName = cameraProfileFileName(image.raw.camera);
  if (workbench.commands().has(command::options))
    links.runOptionsDialog = [&] { workbench.commands().run(command::options); };
  if (workbench.preferences().AutoIT8Calib) workbench.zoom().leaveZoomToFrame();
  const std::string profile = runIt8CalibrationDialog(workbench, links);
  if (profile.empty()) return;
  if (!links.profileName.empty()) giveToCamera(profile, links.profileName, workbench.window());
  showNewProfile(workbench, profile);
}

/// Tells whether a calibration is in effect. It is asked at every step of a drag, so it reads a profile once.
class CalibrationMark {
 public:
  bool operator()(const Session& session) {
    if (session.mode().negative) return false;
    if (session.preferences().CMS_Input_to_Internal == InputMatching::calibration) return true;
    if (const CblIcmProfile& profile = session.image().profile; !profile.isSameAs(profile_)) {
      profile_ = profile;
      isOwn_ = isOwnInputProfile(profile);
    }
    return isOwn_;
  }

 private:
  CblIcmProfile profile_;
  bool isOwn_ = false;
};

}  // namespace

void wireCalibration(MainWorkbench& workbench) {
  const auto state = [&workbench, isCalibrated = CalibrationMark()]() mutable {
    return CommandState{.isEnabled = workbench.picture().isColor && !workbench.picture().mode.negative,
                        .isInUse = isCalibrated(workbench.session())};
  };
  workbench.commands().add(command::it8Calibration,
                           {.run = [&](const CommandCall&) { calibrate(workbench); }, .state = state});
}
