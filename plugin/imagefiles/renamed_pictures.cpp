#include "imagefiles/renamed_pictures.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/files/paths.h"

/// The folder may have another name, too, as when an album is renamed.
static std::string presentFolder(const std::string& path, const FileStamp& noted) {
  std::string folder = getFolderOfPath(path);
  if (isDirectory(folder)) return folder;
  walkFolderTree(getFolderOfPath(folder), 1, [&](const std::filesystem::directory_entry& beside) {
    const auto stamp = readFileStamp(joinPath(beside.path().string(), getFileNamePart(path)));
    const bool isThere = stamp && isSameButForCaptions(noted, *stamp);
    if (isThere) folder = beside.path();
    return !isThere;
  });
  return folder;
}

std::string RenamedPictures::find(const PictureMark& mark, const std::string& path,
                                  const Progress& progress) {
  // What was saved there since may be the picture itself, retouched beside a copy of it.
  const FileStamp present = readFileStamp(path).value_or(FileStamp());
  if (!mark.hasPrint() || present.changed > document_.changed) return {};
  // All pictures of a page would be read where times are coarse, as on memory cards.
  if (isSameButForCaptions(mark.stamp, present) || isSamePicture(mark, path)) return {};
  Files& files = folders_[splitPath(path).folder];
  if (files.empty()) {
    walkFolderTree(presentFolder(path, mark.stamp), 1, [&](const std::filesystem::directory_entry& entry) {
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
