/*
 * Gathers what a frame refers to by name or id, so that a run can work from the records without
 * going back to the stores. Masks, red eyes, clone strokes and grey settings are read for each
 * picture; after that the scan mode decides between film curves and a calibration. What can't be
 * found leaves its record empty instead of stopping the reading.
 */
#include "pipeline/run_order.h"

#include "film/factory_films.h"
#include "film/film_stores.h"
#include "platform/error_log.h"
#include "platform/record_text.h"

namespace {

// Null means either that the settings ask for no calibration or that the file couldn't be loaded.
std::shared_ptr<const It8Calibration> readCalibration(const ColorSettings& colors) {
  if (colors.inputMatching != InputMatching::calibration) return nullptr;
  auto calibration = loadCalibrationFile(colors.calibration);
  return calibration ? std::make_shared<const It8Calibration>(std::move(*calibration)) : nullptr;
}

// Takes the frame by value, as it changes the film's id to form the second key. A frame with film
// 0 thus gets two entries.
FilmProfiles readFilms(FrameSettings frame, CblFilmProfileSet& films) {
  FilmProfiles curves{{filmChoiceOf(frame), films.loadFilmCurveSet(filmChoiceOf(frame))}};
  // When the user has chosen no film, the measurement may find that it is black and white.
  if (frame.filmProfileId == 0) {
    frame.filmProfileId = monochromeFilmId;
    curves[filmChoiceOf(frame)] = films.loadFilmCurveSet(filmChoiceOf(frame));
  }
  return curves;
}

}  // namespace

FrameRecords readFrameRecords(const FrameSettings& frame, const TaggedRecordFile& appStore,
                              const TaggedRecordFile& deviceStore, CblFilmProfileSet& films,
                              const ColorSettings& colors, const ScanMode& mode) {
  FrameRecords records;
  const auto readMask = [&](const std::string& name) {
    if (name.empty()) return;
    if (auto mask = findMask(deviceStore, appStore, name)) records.masks[name] = std::move(*mask);
  };
  for (const ColorLayer& layer : frame.colorLayers.layers) readMask(textFromField(layer.maskName));
  for (const DefectRemovalSettings& layer : frame.defectSettings.layers)
    readMask(textFromField(layer.maskName));
  // Sought in the picture's store alone, unlike the correction masks above.
  if (const std::string name = textFromField(frame.redEyeMaskName); !name.empty()) {
    if (auto mask = readStoredMask(deviceStore, redEyeMaskType, name))
      records.redEyeMasks[name] = std::move(*mask);
    else
      writeErrorLog("Red eyes stay as they are: there is no mask \"" + name + "\".");
  }
  if (auto strokes = readCloneRecord(deviceStore, frame.cloneRecordId))
    records.cloneStrokes[frame.cloneRecordId] = std::move(*strokes);
  records.greyConversion = loadGreyConversionSettings(deviceStore, appStore);
  // A negative has no calibration, even when the settings ask for one.
  if (mode.negative)
    records.films = readFilms(frame, films);
  else
    records.calibration = readCalibration(colors);
  return records;
}
