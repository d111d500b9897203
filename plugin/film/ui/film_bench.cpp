#include "film/ui/film_bench.h"

#include <QGuiApplication>
#include <ranges>

#include "film/factory_films.h"
#include "settings/preferences.h"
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
  connect(&workbench, &Workbench::pictureChanged, this, &FilmBench::followPicture);
  connect(&workbench, &Workbench::frameChanged, this, &FilmBench::follow);
  connect(&workbench, &Workbench::preferencesChanged, this, &FilmBench::followOptions);
  connect(&workbench, &Workbench::previewChanged, this, &FilmBench::followPreview);
  followPicture();
}

FilmMeasuring FilmBench::measuring() const {
  const PreferencesRecord& preferences = workbench_.preferences();
  return {preferences.Special_NegAuto_Highlight, preferences.Auto_AutoFrame_Inset,
          preferences.Special_Colour_Filter};
}

Negative FilmBench::negativeWith(const FilmCurveSet& curves, const PreviewPictures& pictures) const {
  return {
      pictures, measuring(), {&curves, links_.sourceGamma(), workbench_.picture().activeGamma}, isHighBit()};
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
}

/// Its frames were measured under the options of their time, and keep their colours.
void FilmBench::followPicture() {
  knownOptions_ = measuring();
  measuredHere_.clear();
  outdated_.clear();
  measuredUnder_.clear();
  announcedRect_ = {};
  samples_ = workbench_.preview().source;
  geometry_ = workbench_.preview().geometry;
  hidden_ = {};
  endFilmCurveEditing();
  follow();
}

/// The user judges the current frame by them, and the others are finished. When the options become what they
/// were, as after Cancel, the former measurement counts again.
void FilmBench::followOptions() {
  const FilmMeasuring former = std::exchange(knownOptions_, measuring());
  if (former != knownOptions_) measuredUnder_.try_emplace(frame().filmMeasurementMark, former);
  follow();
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
  const bool isSameView =
      geometry_.area == pictures.geometry.area && geometry_.shown == pictures.geometry.shown;
  const bool hasOtherSamples = samples_.lock() != pictures.source;
  samples_ = pictures.source;
  geometry_ = pictures.geometry;
  // These follow a draft, or a camera file has been developed anew.
  if (isSameView && hasOtherSamples) {
    std::ranges::copy(measuredHere_, std::back_inserter(outdated_));
    hidden_ = {};
    pause_.start();
  }
  if (!isSameView || hasOtherSamples) measuredHere_.clear();
  if (!pause_.isActive()) measureFrames();
}

bool FilmBench::isMeasured(const FrameSettings& frame) const {
  const auto options = measuredUnder_.find(frame.filmMeasurementMark);
  return isFilmMeasured(frame) && std::ranges::count(outdated_, frame.filmMeasurementMark) == 0 &&
         (options == measuredUnder_.end() || options->second == knownOptions_);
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
  for (FrameSettings& each : frames) {
    if (isMeasured(each)) continue;
    if (!measure(each)) each.filmMeasurementMark = 0;
    if (&picturesToMeasure(each) != &hidden_) measuredHere_.push_back(each.filmMeasurementMark);
    std::erase(outdated_, each.filmMeasurementMark);
    measuredUnder_.erase(each.filmMeasurementMark);
  }
  if (frames != workbench_.frames()) workbench_.replaceFrames(std::move(frames));
  const bool isElsewhere = std::exchange(announcedRect_, frame().frameRect) != frame().frameRect;
  if (isElsewhere || (!wasMeasured && isFilmMeasured(frame()))) emit measured();
}

void FilmBench::measureWholeFrame() {
  if (!edited_) readWholeFrame();
  measureFrames();
}

void FilmBench::endGesture() {
  isNegative() && !isMeasured(frame()) ? measureWholeFrame() : measureFrames();
}

void FilmBench::followWork(Refresh refresh) {
  hidden_ = {};
  if (refresh == Refresh::settled) endGesture();
}

FilmParameters FilmBench::findFilmParameters() {
  readWholeFrame();
  FrameSettings trial = frame();
  trial.filmConversionFlag = 0;
  measure(trial);
  return trial.filmParameters;
}

void FilmBench::write(FrameSettings changed) {
  if (changed.filmMode != 0 && frame().filmMode == 0) readWholeFrame();  // A part doesn't tell of the cast.
  const bool needsMeasuring =
      !isMeasured(frame()) || (hasAutomaticExpansion(changed) && !hasAutomaticExpansion(frame()));
  if (!edited_) balanceFilmChannels(changed, negativeWith(curves_, picturesToMeasure(changed)));
  changed.filmMeasurementMark = 0;
  if (!needsMeasuring) markFilmMeasured(changed);
  // Only a drag has an end that shows the rest; a click on a button hasn't.
  const bool isDragged = QGuiApplication::mouseButtons() != Qt::NoButton;
  workbench_.changeFrame(changed, isDragged ? Refresh::live : Refresh::settled);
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
  if (films().isFormer(*edited_)) changeFilmOfOtherFrames(*edited_, film);
  FrameSettings changed = frame();
  renumberFilm(changed, film);
  films().saveSourceFilmChoice(film);
  workbench_.changeFrame(changed, Refresh::settled);
  endFilmCurveEditing();
}

int FilmBench::importFilms(const TaggedRecordFile& file, const std::string& source) {
  FilmProfiles former;
  for (const FrameSettings& each : workbench_.frames())
    if (auto curves = films().findFilmCurveSet(filmChoiceOf(each)))
      former[filmChoiceOf(each)] = std::move(*curves);
  const int count = films().importFilmProfiles(file, source);
  FrameList frames = workbench_.frames();
  for (FrameSettings& other : frames | std::views::drop(1))
    if (const auto film = former.find(filmChoiceOf(other)); film != former.end() && isFilmMeasured(other))
      renumberFilm(other, films().adoptFilm(film->first, film->second));
  if (frames != workbench_.frames()) workbench_.replaceFrames(std::move(frames));
  return count;
}

/// They have shown the edited curves, too.
void FilmBench::changeFilmOfOtherFrames(const FilmChoice& former, const FilmChoice& film) {
  FrameList frames = workbench_.frames();
  for (FrameSettings& other : frames | std::views::drop(1))
    if (filmChoiceOf(other) == former) renumberFilm(other, film);
  if (frames != workbench_.frames()) workbench_.replaceFrames(std::move(frames));
}

void FilmBench::endFilmCurveEditing() {
  if (!std::exchange(edited_, {})) return;
  films().dropDraft();
  settle();
  emit editingChanged();
}
