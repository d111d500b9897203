#include "filing/followers.h"

#include <algorithm>
#include <iterator>
#include <vector>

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

void followPictures(std::span<const FiledPicture> results) {
  std::vector<FiledPicture> changes;
  std::ranges::copy_if(results, std::back_inserter(changes), [](const FiledPicture& filed) {
    return filed.outcome.isDone() && filed.source != filed.target && !filed.hasOtherPixels;
  });
  if (changes.empty()) return;
  // A follower may end another one.
  for (PictureFollower* follower : std::vector(livingFollowers())) {
    if (std::ranges::count(livingFollowers(), follower) > 0) follower->follow_(changes);
  }
}
