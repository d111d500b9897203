#include "lighttable/ui/overview_pane.h"

#include "cameraraw/camera_raw_reader.h"
#include "pipeline/source/source_image.h"
#include "platform/files/paths.h"
#include "platform/files/raw_cache.h"

std::unordered_set<std::string> findCachedPictures(const std::vector<std::string>& paths,
                                                   const RawCachePlace& cache) {
  const std::vector<std::string> cached = rawCacheAt(cache).findCachedImages(paths);
  return {cached.begin(), cached.end()};
}

CblOverviewPane::CblOverviewPane(const PictureSupply* supply)
    : CblThumbnailGrid(supply, {}, EblDragSourceKind::overview),
      supply_(*supply),
      follower_([this](std::span<const FiledPicture> changes) { follow(changes); }) {
  constexpr int reloadMilliseconds = 400;
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  // A bar that came and went would change the number of columns, and with it the need for the bar.
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  reloading_.setSingleShot(true);
  reloading_.setInterval(reloadMilliseconds);
  connect(&reloading_, &QTimer::timeout, this, &CblOverviewPane::loadFolder);
}

void CblOverviewPane::setFolder(const std::string& folder, const std::vector<std::string>& selectedNames,
                                const std::string& guest) {
  if (std::exchange(folder_, folder) == folder) return loadFolder();
  if (!guest.empty()) {
    guest_ = guest;
    guestFolder_ = folder;
  }
  toSelect_.clear();
  for (const std::string& name : selectedNames) toSelect_.insert(joinPath(folder, name));
  setNote("Der Ordner wird gelesen …");
  setElements({});
  loadFolder();
}

void CblOverviewPane::setSortMode(SortMode mode) {
  if (std::exchange(sortMode_, mode) != mode) loadFolder();
}

void CblOverviewPane::loadSoon() {
  if (!reloading_.isActive()) reloading_.start();
}

void CblOverviewPane::loadFolder() {
  if (!isVisible() || folder_.empty()) return;
  written_.watch(folder_);
  const auto list = [folder = folder_, guest = folder_ == guestFolder_ ? guest_ : std::string(),
                     mode = sortMode_, thumbnails = supply_.thumbnails](Progress&) {
    Listing listing{listFolderImages(folder, mode), {}};
    if (const auto file = findPictureFile(guest)) listing.files.insert(listing.files.begin(), *file);
    std::vector<std::string> paths;
    for (const PictureFile& file : listing.files) paths.push_back(file.path);
    listing.cached = findCachedPictures(paths, thumbnails.settings().rawCache);
    return listing;
  };
  isLoading_ = true;
  tasks_.cancelWaiting();
  tasks_.start(list, [this, number = ++lastListing_](const Outcome& outcome, Listing listing) {
    if (number != lastListing_) return;
    isLoading_ = false;
    setNote(outcome.isDone() ? "Dieser Ordner enthält keine Bilder bekannter Art." : outcome.reason);
    takeListing(listing);
    if (!outcome.isDone()) return;
    tasks_.start([thumbnails = supply_.thumbnails, folder = folder_, files = std::move(listing.files)](
                     Progress&) { thumbnails.database().pruneThumbnailDatabase(folder, files); },
                 [](const Outcome&) {});
  });
}

void CblOverviewPane::takeListing(const Listing& listing) {
  GridElements elements;
  elements.reserve(listing.files.size());
  for (const PictureFile& file : listing.files) {
    const CblRotatableElement* before = findItemByPath(file.path);
    elements.push_back({.file = file,
                        .isSelected = before ? before->isSelected : toSelect_.contains(file.path),
                        .isCached = listing.cached.contains(file.path)});
  }
  toSelect_.clear();
  setElements(std::move(elements));
}

void CblOverviewPane::follow(std::span<const FiledPicture> changes) {
  std::unordered_set<std::string_view> gone;
  for (const FiledPicture& filed : changes) {
    if (filed.change != FiledPicture::Change::copied && findItemByPath(filed.source))
      gone.insert(filed.source);
  }
  if (gone.empty()) return;
  GridElements left = elements();
  std::erase_if(left, [&](const CblRotatableElement& element) { return gone.contains(element.file.path); });
  setElements(std::move(left));
  loadSoon();
}

void CblOverviewPane::showEvent(QShowEvent* event) {
  CblThumbnailGrid::showEvent(event);
  loadFolder();
}
