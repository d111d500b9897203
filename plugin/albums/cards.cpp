#include "albums/cards.h"

#include <fcntl.h>
#include <unistd.h>

#include <QSocketNotifier>
#include <QStorageInfo>
#include <algorithm>
#include <filesystem>
#include <iterator>

#include "captions/move_rename.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "thumbnails/folder_listing.h"

namespace {

bool folderHasImages(const std::string& folder, int depth) {
  bool hasImages = false;
  walkFolderTree(folder, depth, [&](const std::filesystem::directory_entry& entry) {
    hasImages = isBrowsableImageFile(entry.path());
    return !hasImages;
  });
  return hasImages;
}

}  // namespace

std::vector<std::string> mountedVolumes() {
  std::vector<std::string> volumes;
  for (const QStorageInfo& volume : QStorageInfo::mountedVolumes())
    volumes.push_back(volume.rootPath().toStdString());
  return volumes;
}

std::string findCardImageFolder(const std::string& volume) {
  std::string top = joinPath(volume, "DCIM");
  if (folderHasImages(top, 1)) return top;
  std::vector<std::string> folders;
  walkFolderTree(top, 1, [&](const std::filesystem::directory_entry& entry) {
    if (!entry.path().filename().native().starts_with('.') && folderHasImages(entry.path(), 0))
      folders.push_back(entry.path());
    return folders.size() < 2;
  });
  return folders.empty() ? "" : folders.size() == 1 ? folders.front() : top + '/';
}

std::vector<std::string> listImageFiles(const std::string& folder) {
  std::vector<std::string> files =
      isDirectory(folder) ? listDroppedFiles({folder}) : std::vector<std::string>();
  std::erase_if(files, std::not_fn(isBrowsableImageFile));
  return files;
}

CardWatch::CardWatch(ListVolumes listVolumes)
    : listVolumes_(std::move(listVolumes)),
      mounts_(open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC)),
      tasks_({.atOnce = 1}) {
  if (mounts_ >= 0) {
    notifier_ = std::make_unique<QSocketNotifier>(mounts_, QSocketNotifier::Exception);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { lookAgain(); });
  }
  lookAgain();
}

CardWatch::~CardWatch() {
  notifier_.reset();
  if (mounts_ >= 0) close(mounts_);
}

void CardWatch::lookAgain() {
  const auto look = [listVolumes = listVolumes_](Progress&) {
    std::vector<std::string> cards;
    for (const std::string& volume : listVolumes()) {
      if (std::string card = findCardImageFolder(volume); !card.empty()) cards.push_back(std::move(card));
    }
    std::ranges::sort(cards);
    cards.erase(std::unique(cards.begin(), cards.end()), cards.end());
    return cards;
  };
  tasks_.start(look, [this](const Outcome& outcome, std::vector<std::string> cards) {
    if (!outcome.isDone()) return;
    std::vector<std::string> newCards;
    if (std::exchange(hasLooked_, true))
      std::ranges::set_difference(cards, cards_, std::back_inserter(newCards));
    if (cards == cards_) return;
    cards_ = std::move(cards);
    if (onChanged) onChanged(newCards);
  });
}
