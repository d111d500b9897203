#include "session/session.h"

#include <filesystem>
#include <utility>

#include "cameraraw/raw_settings.h"
#include "film/film_stores.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/progress.h"
#include "platform/string_table.h"
#include "session/first_picture.h"
#include "session/frame_iptc.h"
#include "session/new_frames.h"
#include "session/old_files.h"
#include "session/settings_documents.h"
#include "session/store_name.h"
#include "session/stored_mode.h"
#include "settings/frames/frame_check.h"
#include "settings/frames/frame_versions.h"
#include "settings/frames/output_size.h"
#include "settings/stores/old_presets.h"
#include "settings/stores/window_records.h"
#include "tonal/curve_block.h"

namespace {

/// Empty when the store is open.
std::string openStore(TaggedRecordFile& store, const std::string& path) {
  switch (store.open(path)) {
    case StoreStatus::open:
      return {};
    case StoreStatus::inUse:
      return fillText(Text::storeIsInUse, {stringText(Text::preferencesInUse), getFileNamePart(path)});
    default:
      return fillText(Text::storeIsUnreadable, {path});
  }
}

Outcome notSaved() {
  return Outcome::failed(fillText(Text::settingsNotSaved, {getPrefsFolder()}));
}

bool closeStore(TaggedRecordFile& store) {
  return !store.isOpen() || store.close();
}

std::string absolutePath(const std::string& path) {
  std::error_code failure;
  return std::filesystem::absolute(path, failure).lexically_normal().string();
}

void runLongWork(const OpenOptions& options, const std::function<void(Progress&)>& work) {
  if (options.runLongWork) return options.runLongWork(work);
  Progress unseen;
  work(unseen);
}

std::string provideFirstPicture(const OpenOptions& options) {
  std::string path;
  runLongWork(options, [&](Progress& progress) {
    const ProgressLevel drawing(
        progress, {.message = stringText(Text::drawingFirstPicture), .canCancel = false, .compact = true});
    path = firstPicturePath();
  });
  return path;
}

SourceImage openImage(const std::string& path, const PreferencesRecord& preferences, Progress& progress) {
  std::optional<ProgressLevel> converting;
  if (needsRawConversion(path, preferences))
    converting.emplace(progress,
                       ProgressLevel::Options{.message = stringText(Text::converting), .compact = true});
  return openSourceImage(path, preferences, {}, &progress);
}

}  // namespace

struct Session::OpenPicture {
  SourceImage image;
  PictureFacts facts = {};
  std::vector<std::byte> iptc = {};  ///< for a frame that has none of its own
  ProfileAssignment assignment = {};
  PreviewOrientation orientation = {};
  bool isNew = false;
  std::string formerPath = {};  ///< of the picture that was open before it
  ProfileAssignment formerAssignment = {};
};

Session::Session(const HostFacts& host)
    : host_(host),
      documents_(std::make_unique<SettingsDocuments>()),
      films_(std::make_unique<CblFilmProfileSet>(appStore_)) {
  noteStoreProblem(openStore(appStore_, appStorePath()));
  changePreferences(loadPreferences(appStore_, host_));
  toolSwitches_ = loadToolSwitches(appStore_);
  convertOldFrameSets(appStore_, preferences_);
  convertOldCurvePresets(appStore_);
  buildImageSourceList(appStore_);
}

Session::~Session() = default;

const SourceImage& Session::image() const {
  return open_->image;
}
const PictureFacts& Session::picture() const {
  return open_->facts;
}
bool Session::isNewPicture() const {
  return open_->isNew;
}
const PreviewOrientation& Session::orientation() const {
  return open_->orientation;
}

void Session::changePreferences(const PreferencesRecord& preferences) {
  const PreferencesRecord former = std::exchange(preferences_, preferences);
  if (!open_ || former.CMS_Profile_Internal != preferences_.CMS_Profile_Internal) {
    workingSpace_ = setupWorkingSpace(CblIcmProfile(preferences_.CMS_Profile_Internal), host_.monitor);
  }
  if (!open_) return;
  if (former.CMS_Input_to_Internal != preferences_.CMS_Input_to_Internal ||
      former.CMS_Profile_Scan_R != preferences_.CMS_Profile_Scan_R) {
    open_->assignment = applyProfileAssignment(preferences_, open_->image);
  }
  describePicture();
}

const ProfileAssignment& Session::profileAssignment() const {
  return open_->assignment;
}

void Session::assignProfile(const ProfileAssignment& assignment) {
  open_->assignment = assignment;
  describePicture();
}

void Session::describePicture() {
  SourceImage& image = open_->image;
  image.profile = open_->assignment.profile;
  image.mode.negative = preferences_.Internal_Negative;
  image.mode.kodachrome = preferences_.Internal_Kodachrome && image.mode.transparency;
  open_->facts = pictureFactsOf(image, preferences_);
}

Outcome Session::openPicture(const std::string& path, const OpenOptions& options) {
  const std::string file = absolutePath(path);
  auto next = std::make_unique<OpenPicture>();
  const auto read = [&, preferences = preferences_](Progress& progress) {
    next->image = openImage(file, preferences, progress);
    next->iptc = findIptcForFile(file);
    progress.throwIfCancelled();
  };
  if (Outcome outcome = attempt([&] { runLongWork(options, read); }); !outcome.isDone()) {
    if (outcome.hasFailed() && (!open_ || file != image().path)) unlistRecentImage(appStore_, file);
    return outcome;
  }
  // The user is asked while the former picture is still whole: its window goes on painting.
  if (open_ && !savePicture()) noteStoreProblem(notSaved().reason);
  next->assignment = chooseProfile(next->image, options.askForProfile);

  std::optional<FrameSettings> kept;
  if (open_ && preferences_.General_Keep_Setting && !options.deleteStore) {
    kept = carryOverFrame(frames_.front(), device(), next->image.device);
  }
  if (open_ && file != image().path) {
    next->formerPath = image().path;
    next->formerAssignment = open_->assignment;
  }
  closeDeviceStore(options);
  open_ = std::move(next);
  addRecentImage(appStore_, file);
  openDeviceStore(options.deleteStore);

  changeRawDevelopment(loadRawSettings(deviceStore_, image().raw.development));
  open_->image.mode = loadScanMode(deviceStore_, device());
  describePicture();
  const auto storedOrientation = loadPreviewOrientation(deviceStore_);
  open_->orientation = storedOrientation.value_or(kept ? orientationOfFrame(*kept)
                                                       : orientationFromExifCode(image().exifOrientation));
  loadFrames(kept ? *kept : newFrame());
  // A frame that was stored with the preview may have been turned on its own.
  if (open_->isNew || !storedOrientation) changeOrientation(orientation());
  noteStoreProblem(save().reason);
  return {};
}

Outcome Session::openLastPicture(const OpenOptions& options) {
  if (const std::string last = loadCurrentSource(appStore_); !last.empty()) {
    const Outcome outcome = openPicture(last, options);
    if (outcome.isDone()) return outcome;
    noteStoreProblem(outcome.reason);
  }
  const OpenOptions unasked{.runLongWork = options.runLongWork};
  const std::string first = provideFirstPicture(options);
  if (first.empty()) return Outcome::failed(fillText(Text::noFirstPicture, {getAppDataFolder()}));
  if (Outcome outcome = openPicture(first, unasked); !outcome.hasFailed()) return outcome;
  // It is the program's own file, so a damaged one is drawn again.
  std::error_code failure;
  std::filesystem::remove(first, failure);
  return openPicture(provideFirstPicture(options), unasked);
}

bool Session::returnToFormerPicture(const OpenOptions& options) {
  const std::string path = open_->formerPath;
  const ProfileAssignment assignment = open_->formerAssignment;
  if (path.empty() || !openPicture(path, options).isDone()) return false;
  open_->formerPath.clear();
  assignProfile(assignment);
  return true;
}

ProfileAssignment Session::chooseProfile(const SourceImage& image, const AskForProfile& ask) {
  if (auto restored = readCurrentImageXml(documents_->currentImage.text(), image)) return *restored;
  if (image.isCameraRaw) return {ProfileAssignment::Kind::embedded, image.embeddedProfile};
  const auto question = checkProfileAssignmentNeeded(preferences_, image.path, image.embeddedProfile);
  const auto answer = ask && question ? ask(*question) : std::nullopt;
  if (!answer) return applyProfileAssignment(preferences_, image);
  rememberProfileAnswer(preferences_, *answer);
  return *answer;
}

/// Closing waits until the store is on the disk.
void Session::closeDeviceStore(const OpenOptions& options) {
  if (!deviceStore_.isOpen()) return;
  TaggedRecordFile store = std::exchange(deviceStore_, {});
  bool isSaved = false;
  runLongWork(options, [&](Progress&) { isSaved = store.close(); });
  if (!isSaved) noteStoreProblem(notSaved().reason);
}

void Session::openDeviceStore(bool deleteFirst) {
  const std::string name = storeNameOf(*this), path = deviceStorePath(name);
  moveDeviceStoreToPrefsFolder(getProductProgramFolder(), name);
  std::string problem = openStore(deviceStore_, path);
  if (deviceStore_.isOpen() && (deleteFirst || !claimDeviceStore(deviceStore_, image().path))) {
    deviceStore_.close();
    deleteRecentImageFiles(name);
    problem = openStore(deviceStore_, path);
    claimDeviceStore(deviceStore_, image().path);
  }
  noteStoreProblem(problem);
  convertOldFrameLists(deviceStore_, preferences_);
  if (moveOldPresets(deviceStore_, appStore_)) {
    convertOldFrameSets(appStore_, preferences_);
    convertOldCurvePresets(appStore_);
  }
}

void Session::loadFrames(const FrameSettings& first) {
  const auto applyMargins = [this](FrameSettings& frame) { applyFixedFrameMargins(frame, device()); };
  open_->isNew =
      !loadFrameList(frames_, deviceStore_, mode(), frameRules(), {first, sourceName(), applyMargins});
  if (open_->isNew) validateFrames(frames_, frameRules());
  importIptcForCurrentFrame(frames_, deviceStore_, open_->iptc);
}

void Session::changeRawDevelopment(const RawDevelopmentSettings& settings) {
  if (isValidRawSettings(settings)) open_->image.raw.development = settings;
}

void Session::changeMode(const ScanMode& mode) {
  if (!savePicture()) noteStoreProblem(notSaved().reason);
  open_->image.mode.transparency = mode.transparency;
  open_->image.mode.option = mode.option;
  describePicture();
  loadFrames(newFrame());
  changeOrientation(orientation());
}

void Session::changeOrientation(const PreviewOrientation& orientation) {
  open_->orientation = orientation;
  for (FrameSettings& frame : frames_) setFrameOrientation(frame, orientation);
}

std::string Session::filmSource() const {
  return films_->sourceForScanner(image().info.scan.makerId, image().info.scan.modelNumber);
}

FrameSurroundings Session::frameSurroundings() const {
  FrameSurroundings surroundings = frameSurroundingsOf(device());
  surroundings.useCalibration = preferences_.Internal_Calibration;
  surroundings.filmMaker = filmSource();
  surroundings.flipX = orientation().flipX;
  surroundings.flipY = orientation().flipY;
  surroundings.quarterTurns = orientation().quarterTurns;
  return surroundings;
}

FrameRules Session::frameRules() const {
  return {.imageWidth = device().width,
          .imageHeight = device().height,
          .sourceOffersInfrared = true,
          .imageHasInfrared = device().hasInfrared,
          .offersMultiSampling = !device().multiSamplingPasses.empty(),
          .offersMultiExposure = device().exposures > 0,
          .reducesRawNoise = image().isCameraRaw,
          .convertsNegatives = mode().negative,
          .allowsRawOutput = true,
          .filmMaker = filmSource(),
          .filmProfileExists =
              [this](const FrameSettings& frame) { return films_->mayExist(filmChoiceOf(frame)); },
          .clampFrameScale =
              [this](FrameSettings& frame) {
                frame.scaleX = frame.scaleY = float(100.0 * device().pictureResolution / frame.resolution);
              }};
}

FrameSettings Session::newFrame() const {
  FrameSettings frame;
  setFrameOrientation(frame, orientation());
  const auto applySet = [this](std::int32_t id, FrameSettings& target) {
    return applySettingsSetToFrame(appStore_, id, target, false);
  };
  initFrameSettings(frame, preferences_, frameSurroundings(), applySet, true);
  computeOutputImageSize(frame, device());
  repairFrame(frame);
  return frame;
}

RunOrder Session::orderFor(const FrameSettings& frame) const {
  FrameRecords records = readFrameRecords(frame, appStore_, deviceStore_, preferences_, mode());
  if (const FilmChoice film = filmChoiceOf(frame); mode().negative)
    records.films[film] = films_->loadFilmCurveSet(film);
  return {.image = image(),
          .frame = frame,
          .records = std::move(records),
          .preferences = preferences_,
          .workingSpace = workingSpace_};
}

/// Of a store that isn't open the user has been told.
bool Session::savePicture() {
  bool isSaved = true;
  if (deviceStore_.isOpen()) {
    TaggedRecordFile::Changes changes(deviceStore_);
    isSaved = saveFrames(frames_, deviceStore_, mode()) &&
              savePreviewOrientation(deviceStore_, orientation()) && saveScanMode(deviceStore_, mode()) &&
              (!image().isCameraRaw || saveRawSettings(deviceStore_, image().raw.development)) &&
              changes.save();
  }
  if (!appStore_.isOpen()) return isSaved;
  return documents_->currentImage.save(
             writeCurrentImageXml(image().path, open_->assignment, preferences_.CMS_Profile_Internal)) &&
         isSaved;
}

Outcome Session::save() {
  bool isSaved = !open_ || savePicture();
  if (appStore_.isOpen()) {
    TaggedRecordFile::Changes changes(appStore_);
    isSaved &= savePreferences(appStore_, *documents_, host_, preferences_);
    isSaved &= saveToolSwitches(appStore_, toolSwitches_);
    if (open_) saveCurrentSource(appStore_, image().path);
    isSaved &= changes.save();
  }
  return isSaved ? Outcome{} : notSaved();
}

Outcome Session::close() {
  bool isSaved = save().isDone();
  isSaved &= closeStore(deviceStore_);
  isSaved &= films_->closeAllEntryStores();
  isSaved &= documents_->wait();
  isSaved &= closeStore(appStore_);
  return isSaved ? Outcome{} : notSaved();
}

void Session::noteStoreProblem(const std::string& problem) {
  if (storeProblem_.find(problem) != std::string::npos) return;
  storeProblem_ += (storeProblem_.empty() ? "" : "\n\n") + problem;
}

std::string Session::takeStoreProblem() {
  return std::exchange(storeProblem_, {});
}

std::string storeNameOf(const Session& session) {
  return storeNameOf(session.appStore(), session.image().path);
}
