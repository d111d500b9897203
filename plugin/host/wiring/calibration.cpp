#include "host/wiring/calibration.h"

#include "calibration/ui/it8_dialog.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_zoom.h"
#include "pipeline/profile_input.h"
#include "session/session.h"
#include "widgets/progress_window.h"

namespace {

void calibrate(MainWorkbench& workbench) {
  CalibrationLinks links;
  links.readProfileInput = [&](const DoubleRect& area, Progress& progress) {
    return readProfileInput(askOnInterface([&] { return workbench.session().orderFor(workbench.frame()); }),
                            area, progress);
  };
  if (workbench.commands().has(command::options))
    links.runOptionsDialog = [&] { workbench.commands().run(command::options); };
  if (workbench.preferences().AutoIT8Calib) workbench.zoom().leaveZoomToFrame();
  runIt8CalibrationDialog(workbench, links);
}

}  // namespace

void wireCalibration(MainWorkbench& workbench) {
  const auto state = [&] {
    const CblIcmProfile& profile = workbench.session().image().profile;
    return CommandState{.isEnabled = workbench.picture().isColor && !workbench.picture().mode.negative,
                        .isInUse = profile.isValidFile() &&
                                   profile.getPath() == workbench.preferences().CMS_Last_Calib_Reflective};
  };
  workbench.commands().add(command::it8Calibration,
                           {.run = [&](const CommandCall&) { calibrate(workbench); }, .state = state});
}
