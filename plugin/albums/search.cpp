#include "albums/search.h"

#include <dirent.h>

#include <chrono>
#include <filesystem>
#include <memory>
#include <utility>

#include "captions/captions.h"
#include "platform/files/paths.h"
#include "platform/text.h"
#include "thumbnails/folder_listing.h"

namespace {

class PictureSearch {
 public:
  PictureSearch(const SearchOrder& order, Progress& progress, const SearchReport& report)
      : order_(order), progress_(progress), report_(report) {}

  void run() {
    for (std::vector waiting = {order_.folder}; !waiting.empty() && !progress_.cancelled();) {
      folder_ = std::move(waiting.back());
      waiting.pop_back();
      const std::vector<std::string> below = searchFolder();
      waiting.insert(waiting.end(), below.rbegin(), below.rend());
      reportIfDue();
    }
    report_(std::move(hits_), folder_);
  }

 private:
  using Clock = std::chrono::steady_clock;
  struct CloseFolder {
    void operator()(DIR* folder) const { closedir(folder); }
  };

  bool isRealFolder(const dirent& entry) const {
    if (entry.d_type != DT_UNKNOWN) return entry.d_type == DT_DIR;
    std::error_code error;
    return std::filesystem::is_directory(
        std::filesystem::symlink_status(joinPath(folder_, entry.d_name), error));
  }

  /// The answer is the folders in it. Only files whose names fit are looked at on the disk.
  std::vector<std::string> searchFolder() {
    std::vector<std::string> below;
    const std::unique_ptr<DIR, CloseFolder> listing(opendir(folder_.c_str()));
    while (const dirent* entry = listing && !progress_.cancelled() ? readdir(listing.get()) : nullptr) {
      const std::string_view name = entry->d_name;
      if (name == "." || name == "..") continue;
      if (isRealFolder(*entry)) {
        below.push_back(joinPath(folder_, name));
      } else if (!order_.name || order_.name->matches(name)) {
        examine(joinPath(folder_, name));
      }
    }
    return below;
  }

  void examine(std::string path) {
    if (!isBrowsableImageFile(path)) return;
    std::string caption;
    (void)attempt([&] { caption = albumCaptionOf(finder_.find(path)); });
    if (!order_.caption || (!caption.empty() && order_.caption->matches(caption)))
      hits_.push_back({std::move(path), std::move(caption)});
    reportIfDue();
  }

  void reportIfDue() {
    constexpr std::chrono::milliseconds pause{100};
    if (Clock::now() < nextReport_) return;
    report_(std::exchange(hits_, {}), folder_);
    nextReport_ = Clock::now() + pause;
  }

  const SearchOrder& order_;
  Progress& progress_;
  const SearchReport& report_;
  const CaptionFinder finder_;
  std::string folder_;
  std::vector<SearchHit> hits_;
  Clock::time_point nextReport_ = {};
};

}  // namespace

bool SearchCriterion::matches(std::string_view subject) const {
  const std::string upper = upperCaseText(subject), pattern = upperCaseText(text);
  switch (comparison) {
    case Comparison::contains:
      return upper.find(pattern) != upper.npos;
    case Comparison::beginsWith:
      return upper.starts_with(pattern);
    case Comparison::endsWith:
      return upper.ends_with(pattern);
    case Comparison::is:
      return upper == pattern;
    case Comparison::isNot:
      return upper != pattern;
    case Comparison::doesNotContain:
      return upper.find(pattern) == upper.npos;
  }
  return false;
}

void searchPictures(const SearchOrder& order, Progress& progress, const SearchReport& report) {
  PictureSearch(order, progress, report).run();
}
