#pragma once

#include <functional>
#include <optional>
#include <string>

#include "calibration/calibration_run.h"
#include "settings/picture_facts.h"

/// Where reference files can be fetched. `fetch` is empty when there is no such place.
struct ReferenceDownload {
  std::string server = {};
  std::function<bool(const std::string& fileName, const std::string& folder)> fetch = {};
};

/// What the steps of a calibration need of the picture and of the user. Nothing means "cancelled", or a
/// failure that the user has been told of.
struct CalibrationSurroundings {
  /// An area in inches, with enough pixels for the bars of a barcode.
  std::function<std::optional<TargetPicture>(const DoubleRect& area)> readArea;
  std::function<void(const std::string& text)> showStatus;
  std::function<std::optional<std::string>(const std::string& folder, const std::string& name)>
      chooseReference;
  std::function<std::optional<std::string>(const std::string& folder, const std::string& name)> chooseProfile;
  AskAboutDoubt goesOn;
  ReferenceDownload download = {};
};

struct FinishedCalibration {
  std::string profilePath;
  double meanDeltaE = 0;
  bool kodachrome = false;
};

/// Leads from a picture of a target to a profile on the disk. It changes nothing else, so a calibration that
/// fails or is cancelled leaves the former one as it was.
class CalibrationSteps {
 public:
  CalibrationSteps(PictureFacts picture, const CblIcmProfile& workingProfile, bool limitsGammaSlope,
                   CalibrationSurroundings surroundings);

  /// The corners of an IT8 target in inches, when one is found in the picture.
  std::optional<Quad> locateTarget() const;
  /// Reads barcode and reference, measures, fits and saves. The status tells why there is no result.
  std::optional<FinishedCalibration> calibrate(const Quad& target, TargetKind kind) const;

 private:
  std::optional<Quad> searchIn(const DoubleRect& area, bool isCloseUp) const;
  DoubleRect areaAround(const Quad& target) const;
  std::optional<std::string> findReference(const std::optional<std::string>& targetName,
                                           TargetKind kind) const;
  std::optional<std::string> downloadReference(const std::string& fileName, TargetKind kind) const;
  std::optional<std::string> saveProfile(FittedProfile profile, bool kodachrome) const;

  PictureFacts picture_;
  CalibrationSettings settings_;
  CalibrationSurroundings surroundings_;
};
