#include "batch/hotfolder/hot_folder_watch.h"

#include <malloc.h>

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

#include "batch/hotfolder/folder_check.h"
#include "filing/followers.h"
#include "imagefiles/image_files.h"
#include "interfaces/hot_folder_window.h"
#include "platform/files/disks.h"
#include "platform/files/paths.h"
#include "platform/files/unfinished_files.h"
#include "platform/text.h"

/// Workers read only the recipe and the disks.
struct HotFolderWatch::Folder {
  const HotFolderRecipe recipe;
  KnownDisks disks = {};
  ArrivingFiles files = {};
  bool isMissing = false;
};

struct HotFolderWatch::Run {
  Run(std::shared_ptr<Folder> itsFolder, ArrivedFile itsFile)
      : folder(std::move(itsFolder)), file(std::move(itsFile)) {}

  const std::shared_ptr<Folder> folder;
  const ArrivedFile file;
  std::optional<ProcessedFile> processed;
  std::mutex pictureMutex;
  std::optional<Bitmap> newPicture;
};

namespace {

/// Nothing is known of a file yet but its size. The road holds bands of a picture; all of it is held only by
/// the decoders of camera files and JPEG 2000, and by the writers that need two passes.
std::int64_t memoryForFile(const HotFolderRecord& entry, const ArrivedFile& file) {
  constexpr std::int64_t forBands = 60 << 20;
  const bool writerHoldsPicture =
      entry.fileFormat == hot_folder_format::jpeg2000 || !entry.jpegOptions.baseline;
  using enum EblImageFileType;
  const EblImageFileType type = imageTypeOfFile(file.name);
  const int forEachByte = type == tiff || type == psd ? (writerHoldsPicture ? 3 : 1)
                          : type == jpeg              ? (writerHoldsPicture ? 30 : 2)
                                                      : (writerHoldsPicture ? 20 : 14);
  return std::min(forBands + std::min(file.stamp.size, taskMemoryBudget) * forEachByte, taskMemoryBudget);
}

std::vector<std::string> targetFoldersOf(const HotFolderRecord& entry) {
  return {entry.outputFolder, entry.archiveFolder, entry.errorFolder};
}

KnownDisks prepareFolders(const std::vector<HotFolderRecord>& entries) {
  checkHotFolders(entries);
  KnownDisks disks;
  for (const HotFolderRecord& entry : entries) {
    for (const std::string& folder : targetFoldersOf(entry))
      if (!folder.empty() && disks.add(folder)) sweepUnfinishedFilesBeside(joinPath(folder, "~"));
  }
  return disks;
}

void requireDisks(const HotFolderRecord& entry, const KnownDisks& disks) {
  const Outcome areThere = attempt([&] {
    for (const std::string& folder : targetFoldersOf(entry)) disks.require(folder);
  });
  if (!areThere.isDone())
    throw entryFailure(entry, areThere.reason + " Das Original bleibt im Eingangsordner.");
}

}  // namespace

HotFolderWatch::HotFolderWatch(Listener listener, std::function<Time()> clock)
    : listener_(std::move(listener)), clock_(std::move(clock)) {}

HotFolderWatch::~HotFolderWatch() = default;

void HotFolderWatch::start(std::vector<HotFolderRecipe> recipes) {
  stop();
  isWatching_ = true;
  std::vector<HotFolderRecord> entries;
  for (HotFolderRecipe& recipe : recipes) {
    entries.push_back(recipe.entry);
    folders_.push_back(std::make_shared<Folder>(Folder{std::move(recipe)}));
  }
  looking_.start([entries](Progress&) { return prepareFolders(entries); },
                 [this, round = round_](const Outcome& outcome, const KnownDisks& disks) {
                   if (round != round_) return;
                   if (!outcome.isDone()) {
                     stop();
                     return listener_.refused(outcome.reason);
                   }
                   for (const auto& folder : folders_) folder->disks = disks;
                   look();
                 });
}

void HotFolderWatch::stop() {
  isWatching_ = false;
  ++round_;
  folders_.clear();
  ready_.clear();
  resting_.clear();
  processing_.cancelWaiting();
}

void HotFolderWatch::cancel() {
  stop();
  processing_.cancelAll();
}

void HotFolderWatch::look() {
  if (!isWatching_ || looking_.isBusy()) return;
  looking_.start(
      [folders = folders_](Progress& progress) {
        std::vector<FolderListing> listings;
        for (const auto& folder : folders) {
          progress.throwIfCancelled();
          listings.push_back(listArrivedFiles(folder->recipe.entry.inputFolder));
        }
        return listings;
      },
      [this, round = round_, begun = clock_()](const Outcome&, const std::vector<FolderListing>& listings) {
        if (round == round_) takeListings(listings, begun);
      });
}

void HotFolderWatch::takeListings(const std::vector<FolderListing>& listings, Time begun) {
  using std::chrono::milliseconds;
  // A slow drive gets a pause between two looks.
  constexpr milliseconds shortestDelay{20};
  const Time ended = clock_();
  Time nextLook = begun + lookingPeriod;
  for (std::size_t index = 0; index < listings.size(); ++index) {
    Folder& folder = *folders_[index];
    const HotFolderRecord& entry = folder.recipe.entry;
    const bool wasMissing = std::exchange(folder.isMissing, !listings[index]);
    if (folder.isMissing) {
      if (!wasMissing)
        listener_.problem(
            entryFailure(entry, "Der Eingangsordner „" + entry.inputFolder +
                                    "“ ist nicht erreichbar. Er wird wieder überwacht, sobald er da ist.")
                .what());
      continue;
    }
    for (ArrivedFile& file : folder.files.takeReadyFiles(*listings[index], begun, ended))
      ready_.push_back(std::make_shared<Run>(folders_[index], std::move(file)));
    nextLook = std::min(nextLook, folder.files.nextReadyTime().value_or(nextLook));
  }
  for (; !resting_.empty() && resting_.front().first <= ended; resting_.pop_front())
    runs_.push_back(std::move(resting_.front().second));
  beginRuns();
  settleOldestRun();
  listener_.lookAgainIn(std::max(std::chrono::ceil<milliseconds>(nextLook - ended), shortestDelay));
}

void HotFolderWatch::beginRuns() {
  // Results wait for those before them, so a slow file lets only so many pass.
  static const std::size_t mostRuns = 2 * std::max(std::thread::hardware_concurrency(), 1U);
  while (!ready_.empty() && runs_.size() < mostRuns) {
    process(runs_.emplace_back(std::move(ready_.front())));
    ready_.pop_front();
    if (runs_.size() == 1) listener_.fileChanged(textFromBytes(runs_.front()->file.name));
  }
}

void HotFolderWatch::process(const std::shared_ptr<Run>& run) {
  processing_.start(
      [run](Progress& progress) {
        const auto keep = [&run](const Bitmap& picture) {
          const std::lock_guard lock(run->pictureMutex);
          run->newPicture = picture;
        };
        return processHotFolderFile(run->folder->recipe, run->file, progress, {.show = keep});
      },
      [this, run](const Outcome& outcome, ProcessedFile processed) {
        run->processed = outcome.isDone() ? std::move(processed) : ProcessedFile{outcome};
        settleOldestRun();
      },
      {.memory = memoryForFile(run->folder->recipe.entry, run->file),
       .onProgress = [this, run](const ProgressState& state) { showProgress(*run, state); }});
}

void HotFolderWatch::showProgress(Run& run, const ProgressState& state) const {
  if (runs_.empty() || runs_.front().get() != &run) return;
  std::unique_lock lock(run.pictureMutex);
  const std::optional<Bitmap> picture = std::exchange(run.newPicture, {});
  lock.unlock();
  listener_.progressed(state, picture ? &*picture : nullptr);
}

void HotFolderWatch::settleOldestRun() {
  if (runs_.empty() || settling_.isBusy() || !runs_.front()->processed) return;
  settling_.start(
      [run = runs_.front(), isLast = runs_.size() == 1](Progress& progress) {
        // The next file may be hours away, and the allocator would keep what many threads have used.
        if (isLast) malloc_trim(0);
        // A result that isn't wanted is removed here, off the interface thread.
        const ProcessedFile processed = std::move(*run->processed);
        const HotFolderRecord& entry = run->folder->recipe.entry;
        requireDisks(entry, run->folder->disks);
        return settleHotFolderFile(entry, run->file, processed, progress);
      },
      [this](const Outcome& outcome, const SettledFile& settled) {
        endOldestRun(outcome.isDone() ? settled : SettledFile{.isStuck = true, .problem = outcome.reason});
      });
}

void HotFolderWatch::endOldestRun(const SettledFile& settled) {
  const std::shared_ptr<Run> run = std::move(runs_.front());
  runs_.pop_front();
  ArrivingFiles& files = run->folder->files;
  if (!settled.isStuck && !settled.isBeingWritten) files.forget(run->file);
  if (settled.isBeingWritten && files.postpone(run->file, clock_()))
    listener_.problem(
        "„" + textFromBytes(run->file.name) +
        "“: Ein anderes Programm hat die Datei seit Minuten offen, ohne daran zu schreiben. Sie "
        "wird bearbeitet, sobald es sie schließt.");
  if (settled.leavesLater && isWatching_) {
    run->processed = ProcessedFile{.outcome = {}, .hasRestedForLong = true};
    resting_.emplace_back(clock_() + ArrivingFiles::patience, run);
  }
  if (!settled.resultPath.empty()) listener_.fileWritten(settled.resultPath);
  if (settled.filed) followPicture(*settled.filed);
  if (!settled.problem.empty()) listener_.problem(settled.problem);
  if (!runs_.empty()) {
    listener_.fileChanged(textFromBytes(runs_.front()->file.name));
  } else if (ready_.empty()) {
    listener_.fileChanged({});
  }
  beginRuns();
  settleOldestRun();
}

void HotFolderWatch::finish() {
  while (looking_.isBusy() || hasWork()) {
    looking_.finish();
    processing_.finish();
    settling_.finish();
  }
}
