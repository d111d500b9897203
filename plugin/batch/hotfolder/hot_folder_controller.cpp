#include "batch/hotfolder/hot_folder_controller.h"

#include <QPointer>

#include "batch/hotfolder/hot_folder_list.h"
#include "dialoglibrary/qt_library.h"
#include "platform/error_log.h"
#include "platform/string_table.h"

namespace {

void tellWindow(const HotFolderMessage& message) {
  if (qtLibrary().signalToHotFolderDialog) qtLibrary().signalToHotFolderDialog(&message);
}

void tellProblem(const std::string& text) {
  if (!text.empty()) writeErrorLog(text);
  tellWindow({HotFolderSignal::problem, text});
}

/// What hasn't arrived yet is transparent in the picture, and becomes dark.
void sendHotFolderPicture(const Bitmap& picture) {
  if (!qtLibrary().signalImageToHotFolderDialog) return;
  constexpr RgbColor ground{0x22, 0x22, 0x22};
  constexpr int alpha = 3;
  std::vector<std::uint32_t> pixels;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      const bool hasArrived = picture.bytesPerPixel() <= alpha || picture.pixel(x, y)[alpha] != 0;
      const RgbColor color = hasArrived ? picture.color(x, y) : ground;
      pixels.push_back(0xFF000000U | color.red << 16 | color.green << 8 | color.blue);
    }
  }
  const HotFolderPicture block{picture.height(), picture.width(), pixels};
  qtLibrary().signalImageToHotFolderDialog(picture.isEmpty() ? nullptr : &block);
}

void tellProgress(const ProgressState& state, const Bitmap* picture) {
  tellWindow({HotFolderSignal::progressWork, state.text});
  tellWindow({HotFolderSignal::progressValue, double(state.fraction)});
  if (picture) sendHotFolderPicture(*picture);
}

}  // namespace

bool isHotFolderAvailable() {
  return qtLibrary().createHotFolderDialog != nullptr;
}

HotFolderController::HotFolderController(const PictureDocument& open, HotFolderLinks links)
    : open_(open), links_(std::move(links)), entries_(loadHotFolderJobs()), watch_(watchListener()) {
  nextLook_.setSingleShot(true);
  nextLook_.setTimerType(Qt::PreciseTimer);
  nextLook_.callOnTimeout([this] { watch_.look(); });
}

void HotFolderController::run() {
  if (!isHotFolderAvailable()) return;
  const HotFolderBlock block = buildHotFolderBlock();
  qtLibrary().createHotFolderDialog(&block);
  loop_.exec();
  tellWindow({HotFolderSignal::close});
  saving_.finish();
}

HotFolderBlock HotFolderController::buildHotFolderBlock() {
  // The hidden window outlives the controller, and the requests that still wait go with the loop.
  const auto hotFolderCallback = [this, loop = QPointer(&loop_)](const HotFolderRequest& request) {
    if (loop)
      QMetaObject::invokeMethod(
          loop, [this, request] { answer(request); }, Qt::QueuedConnection);
  };
  return {.callback = hotFolderCallback,
          .title = stringText(Text::hotFolderTitle),
          .settingsChoices = listSettingsChoices(open_.settings().appStore()),
          .optionChoices = links_.optionChoices,
          .records = entries_,
          .maxRecords = mostHotFolders,
          .hasGuideMovie = bool(links_.showGuideMovie)};
}

HotFolderWatch::Listener HotFolderController::watchListener() {
  return {.lookAgainIn = [this](std::chrono::milliseconds delay) { nextLook_.start(delay); },
          .refused =
              [](const std::string& reason) {
                tellWindow({HotFolderSignal::startRefused, reason});
              },
          .problem = tellProblem,
          .fileWritten = links_.fileWritten,
          .fileChanged = [this](const std::string& name) { showFile(name); },
          .progressed = tellProgress};
}

void HotFolderController::answer(const HotFolderRequest& request) {
  using Kind = HotFolderRequest::Kind;
  switch (request.kind) {
    case Kind::start:
      return start();
    case Kind::stop:
      return watch_.stop();
    case Kind::synchronize:
      return takeList(request.records);
    case Kind::formatOptions:
      if (!request.records.empty()) editFormatOptions(request.records.front());
      return;
    case Kind::guideMovie:
      if (links_.showGuideMovie) links_.showGuideMovie();
      return;
    case Kind::cancelAndLeave:
      watch_.cancel();
      return leaveAfterWork();
    case Kind::leave:
      watch_.stop();
      return leaveAfterWork();
  }
}

void HotFolderController::start() {
  isLeaving_ = false;
  std::vector<HotFolderRecipe> recipes;
  const Outcome outcome = attempt([&] {
    for (const HotFolderRecord& entry : entries_) {
      if (entry.inputFolder.empty()) continue;
      const PreferencesRecord options =
          entry.optionsId != 0 ? links_.optionsOfSet(entry) : open_.preferences();
      recipes.push_back(makeHotFolderRecipe(entry, open_, options));
    }
  });
  if (!outcome.isDone()) return tellWindow({HotFolderSignal::startRefused, outcome.reason});
  watch_.start(std::move(recipes));
}

void HotFolderController::takeList(const std::vector<HotFolderRecord>& entries) {
  entries_ = entries;
  saving_.cancelWaiting();
  saving_.start([entries](Progress&) { return saveHotFolderJobs(entries); },
                [](const Outcome& outcome) {
                  if (outcome.hasFailed()) tellProblem(outcome.reason);
                });
}

void HotFolderController::editFormatOptions(const HotFolderRecord& entry) const {
  WriterOptions options{entry.jpegOptions, entry.jpeg2000Options};
  if (entry.fileFormat == hot_folder_format::jpeg && links_.editTypeOptions(EblSaveType::jpeg, options))
    tellWindow({HotFolderSignal::jpegOptions, options.jpeg});
  if (entry.fileFormat == hot_folder_format::jpeg2000 &&
      links_.editTypeOptions(EblSaveType::jpeg2000, options))
    tellWindow({HotFolderSignal::jpeg2000Options, options.jpeg2000});
}

void HotFolderController::leaveAfterWork() {
  isLeaving_ = true;
  if (watch_.hasWork()) {
    tellWindow({HotFolderSignal::status, "Die angefangenen Dateien werden noch fertig."});
  } else {
    loop_.exit();
  }
}

void HotFolderController::showFile(const std::string& name) {
  if (watch_.isWatching())
    tellWindow({HotFolderSignal::status,
                stringText(name.empty() ? Text::hotFolderWaiting : Text::hotFolderProcessing)});
  tellWindow({HotFolderSignal::progressStatus, name});
  if (!name.empty()) return;
  const Bitmap none;
  tellProgress({}, &none);
  if (isLeaving_) loop_.exit();
}
