#include "imagefiles/renamed_pictures.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/files/paths.h"

std::string RenamedPictures::find(const PictureMark& mark, const std::string& path,
                                  const Progress& progress) {
  // What was saved there since may be the picture itself, retouched beside a copy of it.
  const FileStamp present = readFileStamp(path).value_or(FileStamp());
  if (!mark.hasPrint() || present.changed > document_.changed) return {};
  // All pictures of a page would be read where times are coarse, as on memory cards.
  if (isSameButForCaptions(mark.stamp, present) || isSamePicture(mark, path)) return {};
  const std::string folder = splitPath(path).folder;
  const auto [listed, isNew] = folders_.try_emplace(folder);
  Files& files = listed->second;
  if (isNew) {
    walkFolderTree(folder, 1, [&](const std::filesystem::directory_entry& entry) {
      if (const auto stamp = readFileStamp(entry.path())) files.emplace_back(entry.path(), *stamp);
      return true;
    });
  }
  // Where times are coarse, only the print tells the pictures of one second apart.
  const auto found = std::ranges::find_if(files, [&](const auto& file) {
    progress.throwIfCancelled();
    return isSameButForCaptions(mark.stamp, file.second) && isSamePicture(mark, file.first);
  });
  return found == files.end() ? std::string() : found->first;
}
