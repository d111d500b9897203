#pragma once

#include <functional>

#include "calibration/calibration_steps.h"
#include "calibration/target_patches.h"
#include "workbench/workbench.h"

/// What the calibration needs of the program around it.
struct CalibrationLinks {
  /// Runs on a worker and throws as the road does.
  std::function<TargetPicture(const DoubleRect& area, Progress& progress)> readProfileInput;
  /// It is empty when there are no options to open.
  std::function<void()> runOptionsDialog;
  /// The file name that is proposed for the profile; empty for that of a scanner.
  std::string profileName;
  ReferenceDownload download = {};
};

/// Leads from the picture of a target to a new input profile and answers its path, which is empty when none
/// was made. The preferences name that of a scanner afterwards.
std::string runIt8CalibrationDialog(Workbench& workbench, const CalibrationLinks& links);
