#include "film/ui/film_bench.h"

#include "film/factory_films.h"
#include "tonal/frame_place.h"

namespace {

/// A frame that is dragged is measured when it rests.
constexpr std::chrono::milliseconds restTime{80};

}  // namespace

FilmBench::FilmBench(Workbench& workbench, FilmLinks links)
    : workbench_(workbench),
      links_(std::move(links)),
      edit_(
          [this]() -> auto& { return frame(); }, [this](const FrameSettings& changed) { write(changed); }) {
  pause_.setSingleShot(true);
  pause_.setInterval(restTime);
  pause_.callOnTimeout(this, &FilmBench::measureFrames);
  connect(&workbench, &Workbench::pictureChanged, this, [this] {
    measurements_.clear();
    hidden_ = {};
    endFilmCurveEditing();
    follow();
  });
  connect(&workbench, &Workbench::frameChanged, this, &FilmBench::follow);
  connect(&workbench, &Workbench::preferencesChanged, this, &FilmBench::follow);
  connect(&workbench, &Workbench::previewChanged, this, &FilmBench::followPreview);
  follow();
}

Negative FilmBench::negativeWith(const FilmCurveSet& curves, const PreviewPictures& pictures) const {
  const PreferencesRecord& preferences = workbench_.preferences();
  return {pictures,
          {preferences.Special_NegAuto_Highlight, preferences.Auto_AutoFrame_Inset,
           preferences.Special_Colour_Filter},
          {&curves, links_.sourceGamma(), workbench_.picture().activeGamma},
          isHighBit()};
}

const PreviewPictures& FilmBench::picturesToMeasure(const FrameSettings& frame) const {
  const PreviewPictures& shown = workbench_.preview();
  const bool takesHidden =
      hidden_.source && hiddenRect_ == frame.scanRect() && !showsWholeFrame(shown.geometry, frame);
  return takesHidden ? hidden_ : shown;
}

void FilmBench::readWholeFrame() {
  if (showsWholeFrame(picturesToMeasure(frame()).geometry, frame())) return;
  const FrameSettings current = frame();
  hidden_ = links_.hiddenPreviewOf(current);
  hiddenRect_ = current.scanRect();
  std::erase(measurements_, measurementOf(current));
}

void FilmBench::follow() {
  if (edited_ && (!isNegative() || *edited_ != filmChoiceOf(frame()))) return endFilmCurveEditing();
  if (!isNegative()) return;
  curves_ = films().loadFilmCurveSet(filmChoiceOf(frame()));
  edit_.showAll();
  pause_.start();
}

void FilmBench::followPreview() {
  const PreviewPictures& pictures = workbench_.preview();
  // Other samples in the same view: a camera file has been developed anew.
  const bool isDevelopedAnew = samples_.lock() != pictures.source &&
                               geometry_.area == pictures.geometry.area &&
                               geometry_.shown == pictures.geometry.shown;
  samples_ = pictures.source;
  geometry_ = pictures.geometry;
  if (isDevelopedAnew) {
    measurements_.clear();
    hidden_ = {};
    pause_.start();
  }
  if (!pause_.isActive()) measureFrames();
}

FilmBench::Measurement FilmBench::measurementOf(const FrameSettings& frame) const {
  const PreferencesRecord& preferences = workbench_.preferences();
  return {frame.frameRect,        frame.rotationAngle,
          frame.filmExposure,     preferences.Special_NegAuto_Highlight,
          filmChoiceOf(frame),    frame.filmParameters,
          frame.filmChannelGains, frame.filmConversionFlag,
          frame.filmMode,         preferences.Auto_AutoFrame_Inset};
}

bool FilmBench::isMeasured(const FrameSettings& frame) const {
  return std::ranges::count(measurements_, measurementOf(frame)) > 0;
}

bool FilmBench::measure(FrameSettings& frame) const {
  const PreviewPictures& pictures = picturesToMeasure(frame);
  if (frame.filmProfileId == 0 && lacksAColor(frame, negativeWith(curves_, pictures)))
    frame.filmProfileId = monochromeFilmId;
  const FilmCurveSet curves = films().loadFilmCurveSet(filmChoiceOf(frame));
  return updateNegativeConversion(frame, negativeWith(curves, pictures));
}

void FilmBench::measureFrames() {
  pause_.stop();
  if (!isNegative() || edited_ || !workbench_.preview().source) return;
  const bool wasMeasured = isMeasured(frame());
  FrameList frames = workbench_.frames();
  std::vector<Measurement> measurements;
  for (FrameSettings& each : frames)
    if (isMeasured(each) || measure(each)) measurements.push_back(measurementOf(each));
  measurements_ = std::move(measurements);

  // Apart, so that it doesn't count as a switch to another frame.
  const FrameSettings current = std::exchange(frames.front(), frame());
  if (frames != workbench_.frames()) workbench_.replaceFrames(std::move(frames));
  if (current != frame()) workbench_.changeFrame(current, Refresh::settled);
  const bool isElsewhere = std::exchange(announcedRect_, frame().frameRect) != frame().frameRect;
  if (isElsewhere || (!wasMeasured && isMeasured(frame()))) emit measured();
}

void FilmBench::measureWholeFrame() {
  if (!edited_) readWholeFrame();
  measureFrames();
}

FilmParameters FilmBench::findFilmParameters() {
  readWholeFrame();
  FrameSettings trial = frame();
  trial.filmConversionFlag = 0;
  measure(trial);
  return trial.filmParameters;
}

void FilmBench::write(FrameSettings changed) {
  const bool needsMeasuring =
      !isMeasured(frame()) || (hasAutomaticExpansion(changed) && !hasAutomaticExpansion(frame()));
  if (!edited_) balanceFilmChannels(changed, negativeWith(curves_, picturesToMeasure(changed)));
  std::erase(measurements_, measurementOf(changed));
  if (!needsMeasuring) measurements_.push_back(measurementOf(changed));
  if (!needsMeasuring && isFilmMeasured(frame())) markFilmMeasured(changed);
  workbench_.changeFrame(changed, Refresh::live);
}

void FilmBench::settle() {
  workbench_.changeFrame(FrameSettings(frame()), Refresh::settled);
}

void FilmBench::chooseFilm(const FilmChoice& film) {
  readWholeFrame();
  FrameSettings changed = frame();
  setFilmChoice(changed, film);
  measure(changed);
  films().saveSourceFilmChoice(film);
  workbench_.changeFrame(changed, Refresh::settled);
  fitTonesToFilm();
}

void FilmBench::fitTonesToFilm() const {
  if (!isHighBit()) links_.postImageAutomatic();
}

void FilmBench::beginFilmCurveEditing() {
  measureFrames();
  edited_ = filmChoiceOf(frame());
  emit editingChanged();
}

void FilmBench::changeCurves(FilmCurveSet curves, Refresh refresh) {
  if (!edited_) return;
  films().setDraft(*edited_, std::move(curves));
  workbench_.changeFrame(FrameSettings(frame()), refresh);
}

void FilmBench::keepEditedFilm(const FilmChoice& film) {
  noteUndo();
  FrameSettings changed = frame();
  setFilmChoice(changed, film);
  measurements_.push_back(measurementOf(changed));
  films().saveSourceFilmChoice(film);
  workbench_.changeFrame(changed, Refresh::settled);
  endFilmCurveEditing();
}

void FilmBench::endFilmCurveEditing() {
  if (!std::exchange(edited_, {})) return;
  films().dropDraft();
  settle();
  emit editingChanged();
}
