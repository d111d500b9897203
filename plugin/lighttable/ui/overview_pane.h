#pragma once

#include <QTimer>
#include <unordered_set>

#include "browser/thumbnail_grid.h"
#include "browser/written_files.h"
#include "filing/followers.h"

/// The pictures of one folder, in rows. It follows the folder while it is shown, and lists it on a worker.
class CblOverviewPane : public CblThumbnailGrid {
 public:
  explicit CblOverviewPane(const PictureSupply* supply);

  const std::string& getFolder() const { return folder_; }
  /// The folder that is shown is only read again. The files of these names are selected when another has been
  /// read. `guest` is a picture from elsewhere, which stands before the others whenever this folder is shown.
  void setFolder(const std::string& folder, const std::vector<std::string>& selectedNames = {},
                 const std::string& guest = {});
  /// The user has chosen pictures elsewhere while the folder is still being read.
  void deselectWaiting() { toSelect_.clear(); }
  void setSortMode(SortMode mode);
  /// Reads the folder again. The selection and the scroll position stay.
  void loadFolder();
  bool isLoading() const { return isLoading_; }

 protected:
  void arrangeItems(GridElements& elements) const override { arrangeInRows(elements); }
  void showEvent(QShowEvent* event) override;

 private:
  struct Listing {
    std::vector<PictureFile> files;
    std::unordered_set<std::string> cached;
  };

  void takeListing(const Listing& listing);
  void follow(std::span<const FiledPicture> changes);
  void loadSoon();

  const PictureSupply& supply_;
  std::string folder_, guest_, guestFolder_;
  SortMode sortMode_ = SortMode::name;
  std::unordered_set<std::string> toSelect_;
  bool isLoading_ = false;
  int lastListing_ = 0;
  WrittenFiles written_{[this] { loadFolder(); }};
  QTimer reloading_;
  PictureFollower follower_;
  TaskGroup tasks_{{.priority = TaskGroup::Priority::high}};
};

/// Gives the pictures whose decoded copy the cache holds.
std::unordered_set<std::string> findCachedPictures(const std::vector<std::string>& paths,
                                                   const RawCachePlace& cache);
