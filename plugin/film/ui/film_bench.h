#pragma once

#include <QTimer>
#include <functional>
#include <map>
#include <vector>

#include "film/film_stores.h"
#include "film/negative_conversion.h"
#include "widgets/edit.h"
#include "workbench/workbench.h"

/// What the conversion of negatives needs of the session and the main window.
struct FilmLinks {
  CblFilmProfileSet& films;
  /// The gamma of the open picture's samples.
  std::function<double()> sourceGamma = [] { return 2.2; };
  /// Has the current frame's tones found anew, as soon as the user's action is over.
  std::function<void()> postImageAutomatic = [] {};
  /// Reads a small preview of just this frame while the user waits.
  std::function<PreviewPictures(const FrameSettings& frame)> hiddenPreviewOf = [](const FrameSettings&) {
    return PreviewPictures();
  };
};

/// The workbench as the film's windows see it. While the picture is a negative, it also keeps every frame
/// measured, whoever moves or changes it.
class FilmBench : public QObject {
  Q_OBJECT
 public:
  FilmBench(Workbench& workbench, FilmLinks links);

  Workbench& workbench() const { return workbench_; }
  CblFilmProfileSet& films() const { return links_.films; }
  const FrameSettings& frame() const { return workbench_.frame(); }
  bool isNegative() const { return workbench_.picture().mode.negative; }
  bool isHighBit() const { return workbench_.picture().isSixteenBit; }
  /// Gives the curves of the current frame, as they are edited.
  const FilmCurveSet& curves() const { return curves_; }
  Negative negative() const { return negativeWith(curves_, workbench_.preview()); }

  /// Changes the current frame in a drag; its balance follows. `settle` ends that.
  Edit<FrameSettings>& edit() { return edit_; }
  void settle();
  void chooseFilm(const FilmChoice& film);
  /// See `CblFilmProfileSet::importFilmProfiles`. The current frame shows what has come; the picture's others
  /// are finished, and keep their films.
  int importFilms(const TaggedRecordFile& file, const std::string& source);
  /// With 8 bits the film curve lies between the frame's shadow and highlight, which must follow the film.
  void fitTonesToFilm() const;
  /// Measures the frames that need it, without the usual pause.
  void measureFrames();
  /// The same at the user's wish. When the zoom shows only a part of the current frame, all of it is read
  /// first.
  void measureWholeFrame();
  /// The user has moved, trimmed or replaced the current frame, or made it a negative: as above, unless it
  /// was measured before.
  void endGesture();
  /// The same when a camera file may have another development than before.
  void followWork(Refresh refresh);
  /// What the automatic expansion finds for the current frame, which stays as it is.
  FilmParameters findFilmParameters();

  /// Between these the preview shows curves that aren't stored, and nothing is measured: the balance would
  /// undo what the user does.
  void beginFilmCurveEditing();
  void endFilmCurveEditing();
  bool isFilmCurveEditing() const { return edited_.has_value(); }
  void changeCurves(FilmCurveSet curves, Refresh refresh = Refresh::settled);
  /// Ends the editing with the film under which the curves have been stored. The frame keeps its look, and so
  /// do others of the picture when the film takes the place of theirs.
  void keepEditedFilm(const FilmChoice& film);

 signals:
  /// The current frame has been measured anew, or another one has become current.
  void measured();
  void editingChanged();

 private:
  FilmMeasuring measuring() const;
  bool isMeasured(const FrameSettings& frame) const;
  Negative negativeWith(const FilmCurveSet& curves, const PreviewPictures& pictures) const;
  const PreviewPictures& picturesToMeasure(const FrameSettings& frame) const;
  void readWholeFrame();
  void follow();
  void followPicture();
  void followOptions();
  void followPreview();
  void changeFilmOfOtherFrames(const FilmChoice& former, const FilmChoice& film);
  void write(FrameSettings frame);
  bool measure(FrameSettings& frame) const;

  Workbench& workbench_;
  FilmLinks links_;
  Edit<FrameSettings> edit_;
  FilmCurveSet curves_;
  std::optional<FilmChoice> edited_;
  DoubleRect announcedRect_;
  FilmMeasuring knownOptions_;
  /// The marks of measurements on what the preview shows, and of those that count no more.
  std::vector<std::uint64_t> measuredHere_, outdated_;
  /// The options of measurements from before a change of these.
  std::map<std::uint64_t, FilmMeasuring> measuredUnder_;
  /// What the preview showed last.
  std::weak_ptr<const Image<std::uint16_t>> samples_;
  PreviewGeometry geometry_;
  /// The hidden preview of a frame that the zoom has cut, and where that frame lay.
  PreviewPictures hidden_;
  DoubleRect hiddenRect_;
  QTimer pause_;
};
