#include "albums/album_conversion.h"

#include <string_view>
#include <unordered_set>

#include "cameraraw/camera_raw_reader.h"
#include "cameraraw/raw_decoder.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "thumbnails/folder_listing.h"

namespace {

struct UnconvertedFiles {
  std::vector<std::string> paths;
  int cachePercent = 0;
};

int cacheUsePercent(const RawCachePlace& cache) {
  const std::int64_t used = getFolderSize(getCacheFolder(usableAlbumRoot(cache.albumRoot))).value_or(0);
  return cache.megabytes > 0 ? int(used * 100 / (std::int64_t(cache.megabytes) << 20)) : 0;
}

UnconvertedFiles findUnconverted(const std::string& folder, const RawCachePlace& cache,
                                 const Progress& progress) {
  UnconvertedFiles found{{}, cacheUsePercent(cache)};
  std::vector<std::string> paths;
  for (const PictureFile& file : listFolderImages(folder))
    if (!isJpegPath(file.path)) paths.push_back(file.path);
  const std::vector<std::string> known = rawCacheAt(cache).findCachedImages(paths);
  const std::unordered_set<std::string_view> converted(known.begin(), known.end());
  std::int64_t expectedBytes = 0;
  for (const std::string& path : paths) {
    progress.throwIfCancelled();
    // Its print is read only for a picture that will be converted.
    const auto camera = converted.contains(path) ? std::nullopt : identifyRawFile(path);
    if (!camera ||
        rawCacheAt(cache, *camera).getRawCacheFile(path, false, expectedBytes).state != RawCache::State::room)
      continue;
    found.paths.push_back(path);
    expectedBytes += rawScanFileSize(camera->width, camera->height);
  }
  return found;
}

ReaderResult convertIntoCache(const std::string& path, const RawCachePlace& cache, Progress& progress) {
  const auto reader = cameraRawOpener(cache)(path);
  if (!reader) return ReaderResult::badData;
  return static_cast<CblCameraRawReader&>(*reader).convert(progress, false);
}

}  // namespace

AlbumConversion::AlbumConversion() : tasks_({.atOnce = 1, .priority = TaskGroup::Priority::low}) {}

void AlbumConversion::show(State state) {
  status_.state = state;
  if (onStatus) onStatus();
}

void AlbumConversion::count(const std::string& albumFolder, const RawCachePlace& cache) {
  folder_ = albumFolder;
  cache_ = cache;
  tasks_.cancelAll();
  waiting_.clear();
  tasks_.start(
      [albumFolder, cache](Progress& progress) { return findUnconverted(albumFolder, cache, progress); },
      [this, round = ++round_](const Outcome&, UnconvertedFiles found) {
        if (round != round_) return;
        waiting_ = std::move(found.paths);
        status_ = {.total = int(waiting_.size()), .cachePercent = found.cachePercent};
        show(waiting_.empty() ? State::nothingToConvert : State::filesWaiting);
      });
  if (status_.state == State::converting) show(State::stopping);
}

void AlbumConversion::start() {
  if (status_.state != State::filesWaiting || waiting_.empty()) return;
  show(State::converting);
  convertNext();
}

void AlbumConversion::stop() {
  if (status_.state == State::converting) count(folder_, cache_);
}

void AlbumConversion::convertNext() {
  const std::string path = waiting_[std::size_t(status_.done)];
  const auto showProgress = [this, path](float fraction) {
    if (onFileProgress) onFileProgress(path, fraction);
  };
  const auto end = [this, path, showProgress, round = round_](const Outcome& outcome, ReaderResult result) {
    showProgress(1);
    if (outcome.isDone() && result == ReaderResult::done && onConverted) onConverted(path);
    if (round != round_) return;
    if (++status_.done == status_.total || result == ReaderResult::diskFull) return count(folder_, cache_);
    show(State::converting);
    convertNext();
  };
  tasks_.start([path, cache = cache_](Progress& progress) { return convertIntoCache(path, cache, progress); },
               end,
               {.memory = taskMemoryBudget / 2,
                .onProgress = [showProgress](const ProgressState& state) { showProgress(state.fraction); }});
}
