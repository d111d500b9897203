#include "imagefiles/renamed_pictures.h"

#include <algorithm>
#include <filesystem>

#include "platform/files/files.h"
#include "platform/files/paths.h"

std::optional<std::string> RenamedPictures::find(const std::string& formerPath, const PictureMark& mark) {
  if (!mark.hasPrint()) return {};
  const auto [folder, isNew] = folders_.try_emplace(splitPath(formerPath).folder);
  Files& files = folder->second;
  const auto list = [&](const std::filesystem::directory_entry& entry) {
    if (const auto stamp = readFileStamp(entry.path())) files.emplace_back(entry.path(), *stamp);
    return true;
  };
  if (isNew) walkFolderTree(folder->first, 1, list);
  const auto found = std::ranges::find_if(files, [&](const auto& file) {
    return isSameButForCaptions(mark.stamp, file.second) && isSamePicture(mark, file.first);
  });
  if (found == files.end()) return {};
  return found->first;
}
