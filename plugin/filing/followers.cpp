#include "filing/followers.h"

#include <algorithm>
#include <iterator>

namespace {

std::vector<PictureFollower*>& livingFollowers() {
  static std::vector<PictureFollower*> followers;
  return followers;
}

}  // namespace

PictureFollower::PictureFollower(Follow follow) : follow_(std::move(follow)) {
  livingFollowers().push_back(this);
}

PictureFollower::~PictureFollower() {
  std::erase(livingFollowers(), this);
}

std::string pathAfterMove(const std::string& path, const FiledPicture& filed) {
  if (filed.change != FiledPicture::Change::moved || path.empty()) return {};
  const auto sidecar = std::ranges::find(filed.sidecars, path, &FiledPicture::Sidecar::source);
  if (sidecar != filed.sidecars.end()) return sidecar->target;
  const bool isInside = path.starts_with(filed.source) && path[filed.source.size()] == '/';
  return path == filed.source || isInside ? filed.target + path.substr(filed.source.size()) : std::string();
}

void followPictures(std::span<const FiledPicture> results) {
  std::vector<FiledPicture> changes;
  std::ranges::copy_if(results, std::back_inserter(changes), [](const FiledPicture& filed) {
    return filed.outcome.isDone() && filed.source != filed.target;
  });
  if (changes.empty()) return;
  // A follower may end another one.
  for (PictureFollower* follower : std::vector(livingFollowers())) {
    if (std::ranges::count(livingFollowers(), follower) > 0) follower->follow_(changes);
  }
}

void followBackgroundWork(std::vector<FiledPicture> results) {
  for (FiledPicture& filed : results) filed.isInBackground = true;
  followPictures(results);
}
