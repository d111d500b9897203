#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "filing/filing.h"

// What is kept about a picture elsewhere follows it when it is copied, moved or trashed: thumbnail, RAW cache
// file, stored caption, settings, the open picture, album entries. All of this is for the interface thread.

/// Tells every follower. Results that failed or changed nothing are left out here, so pass them all.
void followPictures(std::span<const FiledPicture> results);
inline void followPicture(const FiledPicture& result) {
  followPictures({&result, 1});
}
/// The same for what was done while the user went on.
void followBackgroundWork(std::vector<FiledPicture> results);

/// Where a file stands after the change. It is empty unless the file has moved: itself, as a sidecar, or with
/// its folder.
std::string pathAfterMove(const std::string& path, const FiledPicture& filed);

/// Hears of filed pictures for as long as it lives. A moved or trashed source may also be a folder.
class [[nodiscard]] PictureFollower {
 public:
  using Follow = std::function<void(std::span<const FiledPicture> changes)>;
  explicit PictureFollower(Follow follow);
  ~PictureFollower();
  PictureFollower(const PictureFollower&) = delete;
  PictureFollower& operator=(const PictureFollower&) = delete;

 private:
  friend void followPictures(std::span<const FiledPicture> results);
  Follow follow_;
};
