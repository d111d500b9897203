#include "imagefiles/renamed_pictures.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace {

struct PresentFolder {
  std::string path;
  std::vector<std::pair<std::string, FileStamp>> files = {};
};

/// It may have another name, as when an album is renamed, and so may a folder around it, or the place where a
/// disk is mounted. Other albums can have copies of some pictures, so it is the folder with most of them.
std::string presentNameOf(const std::string& folder, std::span<const NotedPicture> noted) {
  if (isDirectory(folder)) return folder;
  std::string present = folder;
  std::ptrdiff_t most = 0;
  for (std::string renamed = folder, around; most == 0 && (around = getFolderOfPath(renamed)).size() > 1;
       renamed = around) {
    walkFolderTree(around, 1, [&](const std::filesystem::directory_entry& beside) {
      const std::string candidate = beside.path().string() + folder.substr(renamed.size());
      if (!isDirectory(candidate)) return true;
      const auto count = std::ranges::count_if(noted, [&](const NotedPicture& picture) {
        if (getFolderOfPath(picture.path) != folder) return false;
        const auto stamp = readFileStamp(joinPath(candidate, getFileNamePart(picture.path)));
        return stamp && isSameButForCaptions(picture.mark.stamp, *stamp);
      });
      if (count > most) std::tie(most, present) = std::pair(count, candidate);
      return true;
    });
  }
  return present;
}

PresentFolder findFolder(const std::string& folder, std::span<const NotedPicture> noted) {
  PresentFolder present{presentNameOf(folder, noted)};
  walkFolderTree(present.path, 1, [&](const std::filesystem::directory_entry& entry) {
    if (const auto stamp = readFileStamp(entry.path())) present.files.emplace_back(entry.path(), *stamp);
    return true;
  });
  return present;
}

}  // namespace

std::vector<std::string> findRenamedPictures(std::span<const NotedPicture> noted, const std::string& document,
                                             const Progress& progress) {
  const FileStamp saved = readFileStamp(document).value_or(FileStamp());
  std::map<std::string, PresentFolder> folders;
  std::vector<std::string> paths;
  for (const auto& [mark, path] : noted) {
    progress.throwIfCancelled();
    paths.push_back(path);
    // What was saved there since may be the picture itself, retouched beside a copy of it.
    const FileStamp present = readFileStamp(path).value_or(FileStamp());
    if (!mark.hasPrint() || present.changed > saved.changed) continue;
    // All pictures of a page would be read where times are coarse, as on memory cards.
    if (isSameButForCaptions(mark.stamp, present)) continue;
    const auto [known, isNew] = folders.try_emplace(getFolderOfPath(path));
    PresentFolder& folder = known->second;
    if (isNew) folder = findFolder(known->first, noted);
    const std::string samePlace = joinPath(folder.path, getFileNamePart(path));
    // Where times are coarse, only the print tells the pictures of one second apart.
    const auto isIt = [&](const auto& file) {
      progress.throwIfCancelled();
      return isSameButForCaptions(mark.stamp, file.second) && isSamePicture(mark, file.first);
    };
    if (isSamePicture(mark, samePlace))
      paths.back() = samePlace;
    else if (const auto found = std::ranges::find_if(folder.files, isIt); found != folder.files.end())
      paths.back() = found->first;
  }
  return paths;
}
