/*
 * Takes a calibration from the picture to a saved profile. locateTarget() gives corners in inches,
 * and calibrate() takes such corners, reads the area around them, finds the reference by the
 * barcode, fits the profile and saves it. Picture, user and download are reached through the
 * functions in surroundings_. A step that fails shows its reason as the status and returns
 * nothing, which ends the calibration.
 */
#include "calibration/calibration_steps.h"

#include "autodetect/finder/picture_regions.h"
#include "calibration/barcode.h"
#include "colormanagement/lab/lab_converter.h"
#include "colormanagement/profiles/profile_list.h"
#include "imaging/bitmap_rows.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/string_table.h"

namespace {

/// The preferences' fields hold no longer path of a calibration's profile.
constexpr std::size_t longestPath = 255;

}  // namespace

CalibrationSteps::CalibrationSteps(PictureFacts picture, const CblIcmProfile& workingProfile,
                                   bool limitsGammaSlope, CalibrationSurroundings surroundings)
    : picture_(std::move(picture)),
      settings_{picture_.activeGamma, limitsGammaSlope, getProfilePrimariesOrDefault(workingProfile),
                picture_.isCameraRaw},
      surroundings_(std::move(surroundings)) {}

// The first search covers the whole picture. If the target and its margin take less than a quarter
// of that, a second one looks closer; in a picture of 8 by 7 inches, the limit is 14 square
// inches. When the second search finds nothing, the first result stands.
std::optional<Quad> CalibrationSteps::locateTarget() const {
  surroundings_.showStatus(stringText(Text::searchingTarget));
  const auto roughly = searchIn({0, 0, picture_.widthInches, picture_.heightInches}, false);
  if (!roughly) return {};
  const DoubleRect closeUp = areaAround(*roughly);
  const bool isSmall = closeUp.width * closeUp.height < picture_.widthInches * picture_.heightInches / 4;
  return isSmall ? searchIn(closeUp, true).value_or(*roughly) : roughly;
}

std::optional<Quad> CalibrationSteps::searchIn(const DoubleRect& wanted, bool isCloseUp) const {
  const auto part = surroundings_.readArea(wanted);
  if (!part) return {};
  const RegionMode mode = picture_.mode.transparency
                              ? (isCloseUp ? RegionMode::zoomedTargetFilm : RegionMode::targetFilm)
                              : (isCloseUp ? RegionMode::zoomedTargetPrint : RegionMode::targetPrint);
  const DoubleRect& area = part->area;
  const Bitmap bitmap = bitmapOfRows(*rowsOfImage(part->samples.view(), PixelColor::rgb));
  auto found = detectPictureRegions(bitmap, area.width * 2.54, area.height * 2.54, mode);
  if (found.empty()) return {};
  // The corners come in pixels of the part that was read. They go back to inches by that part's
  // own area, which needn't be the wanted one. If it begins at 2 inches, is 4 inches wide and has
  // 800 columns, pixel 200 lies at 2 + 200 / 800 * 4 = 3 inches.
  for (DoublePoint& corner : found.front()) {
    corner = {area.x + corner.x / part->samples.width() * area.width,
              area.y + corner.y / part->samples.rows() * area.height};
  }
  return found.front();
}

/// It leaves room for the barcode.
DoubleRect CalibrationSteps::areaAround(const Quad& target) const {
  const DoubleRect box = quadBoundsRect(target);
  // The barcode ends at 1.024 + 0.038 = 1.062 of the target's height, so 0.08 of the longer side
  // takes it in.
  const double margin = 0.08 * std::max(box.width, box.height);
  return intersectRectDouble(
      {box.x - margin, box.y - margin, box.width + 2 * margin, box.height + 2 * margin},
      {0, 0, picture_.widthInches, picture_.heightInches});
}

std::optional<FinishedCalibration> CalibrationSteps::calibrate(const Quad& target, TargetKind kind) const {
  const auto failWith = [&](Text text) {
    surroundings_.showStatus(stringText(text));
    return std::nullopt;
  };
  const DoubleRect area = areaAround(target);
  // A target without any size leaves nothing to read. The condition also refuses sizes that are no
  // numbers.
  if (!(area.width > 0 && area.height > 0)) return failWith(Text::patchesDeviate);
  surroundings_.showStatus(stringText(Text::readingBarcode));
  const auto picture = surroundings_.readArea(area);
  if (!picture) return failWith(Text::noProfileSaved);

  const auto referencePath = findReference(readIt8Barcode(*picture, target, kind), kind);
  if (!referencePath) return failWith(Text::referenceNotFound);
  const auto reference = readIt8ReferenceFile(*referencePath, kind);
  if (!reference) return failWith(Text::noReferenceData);

  surroundings_.showStatus(stringText(Text::calibrationRunning));
  // Only the WMPro run gets goesOn, so that function may be empty for an IT8 target.
  const auto profile = kind == TargetKind::it8 ? runIt8Calibration(*picture, target, *reference, settings_)
                                               : runWmProCalibration(*picture, target, *reference, settings_,
                                                                     surroundings_.goesOn);
  if (!profile) return failWith(Text::patchesDeviate);

  surroundings_.showStatus(stringText(Text::calibrationSucceeded));
  const auto path = saveProfile(*profile, reference->kodachrome);
  // saveProfile() has already shown why, so the status is left alone.
  if (!path) return {};
  return FinishedCalibration{*path, profile->meanDeltaE, reference->kodachrome};
}

// A named reference is looked for among the files at hand, then downloaded, then asked of the
// user. Without a name there is nothing to search for or to keep it under, so the chosen file is
// used where it lies.
std::optional<std::string> CalibrationSteps::findReference(const std::optional<std::string>& targetName,
                                                           TargetKind kind) const {
  if (!targetName) {
    surroundings_.showStatus(stringText(Text::barcodeNotRead));
    return surroundings_.chooseReference(referenceFolder(), {});
  }
  surroundings_.showStatus(fillText(Text::targetIdentified, {*targetName}));
  const std::string fileName = *targetName + ".txt";
  if (auto found = findReferenceFile(fileName)) return found;
  // Without a place to fetch from, the user is told which file to choose. After a failed download
  // the status already says so, and the choice follows all the same.
  if (!surroundings_.download.fetch) {
    surroundings_.showStatus(fillText(Text::chooseReferenceOf, {fileName}));
  } else if (auto fetched = downloadReference(fileName, kind)) {
    return fetched;
  }
  const auto chosen = surroundings_.chooseReference(sortedReferenceFolder(fileName), fileName);
  return chosen ? std::optional(keepReferenceFile(*chosen, fileName)) : std::nullopt;
}

/// Every later calibration would find the file, so it is sorted in only when it can be read.
std::optional<std::string> CalibrationSteps::downloadReference(const std::string& fileName,
                                                               TargetKind kind) const {
  surroundings_.showStatus(fillText(Text::downloadingReference, {fileName}));
  const TemporaryFile folder("reference");
  const std::string fetched = joinPath(folder.path(), fileName),
                    kept = joinPath(sortedReferenceFolder(fileName), fileName);
  // The order matters: the folder must exist before the fetch, and the file must have been read as
  // a reference before it is moved. The first failure ends the chain, so the kept place gets no
  // unreadable file.
  if (createFolderTree(folder.path()) && surroundings_.download.fetch(fileName, folder.path()) &&
      readIt8ReferenceFile(fetched, kind) && moveFile(fetched, kept)) {
    surroundings_.showStatus(fillText(Text::referenceDownloaded, {fileName}));
    return kept;
  }
  surroundings_.showStatus(fillText(Text::referenceNotDownloaded, {fileName}) +
                           surroundings_.download.server);
  return std::nullopt;
}

std::optional<std::string> CalibrationSteps::saveProfile(FittedProfile profile, bool kodachrome) const {
  const auto failWith = [&](Text text, const std::string& name = {}) {
    surroundings_.showStatus(fillText(text, {name}));
    return std::nullopt;
  };
  // The reference tells whether the film is Kodachrome. A copy of the mode takes that over, and
  // the proposed file name is made from the copy.
  ScanMode mode = picture_.mode;
  mode.kodachrome = kodachrome;
  const auto path = surroundings_.chooseProfile(
      getColorDirectory(), unusedProfileFileName(calibrationProfileFileName(mode) + ".icm"));
  if (!path) return failWith(Text::noProfileSaved);
  if (path->size() > longestPath) return failWith(Text::profilePathTooLong);
  // The description is the name of the chosen file, so the options can be completed only after the
  // user's choice.
  profile.options.description = splitPath(*path).name;
  profile.options.isTransparency = mode.transparency;
  if (!writeFile(*path, createProfileFromMeasurements(profile.grid, profile.options)))
    return failWith(Text::profileNotSaved, *path);
  return path;
}
