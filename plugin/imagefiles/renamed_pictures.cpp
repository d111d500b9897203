#include "imagefiles/renamed_pictures.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace {

using Files = std::vector<std::pair<std::string, FileStamp>>;

Files filesIn(const std::string& folder) {
  Files files;
  walkFolderTree(folder, 1, [&](const std::filesystem::directory_entry& entry) {
    if (const auto stamp = readFileStamp(entry.path())) files.emplace_back(entry.path(), *stamp);
    return true;
  });
  return files;
}

/// The folder may have another name, as when an album is renamed, and a new one the former. Other albums can
/// have copies of some pictures, so it is the one beside that holds most of them, and most as they were.
Files filesInPresentFolder(const std::string& folder, std::span<const NotedPicture> noted) {
  const auto countIn = [&](const Files& files) {
    std::pair<int, int> count = {};
    for (const auto& [mark, path] : noted) {
      if (getFolderOfPath(path) != folder) continue;
      const auto isThere = [&](const auto& file) { return isSameButForCaptions(mark.stamp, file.second); };
      count.first += std::ranges::any_of(files, isThere);
      count.second += std::ranges::count(files, mark.stamp, &Files::value_type::second) > 0;
    }
    return count;
  };
  Files present = filesIn(folder);
  std::pair<int, int> most = countIn(present);
  if (most.first > 0) return present;
  walkFolderTree(getFolderOfPath(folder), 1, [&](const std::filesystem::directory_entry& beside) {
    Files files = filesIn(beside.path());
    const std::pair<int, int> count = countIn(files);
    if (count > most) {
      most = count;
      present = std::move(files);
    }
    return true;
  });
  return present;
}

}  // namespace

std::vector<std::string> findRenamedPictures(std::span<const NotedPicture> noted, const std::string& document,
                                             const Progress& progress) {
  const FileStamp saved = readFileStamp(document).value_or(FileStamp());
  std::map<std::string, Files> folders;
  std::vector<std::string> paths;
  for (const auto& [mark, path] : noted) {
    progress.throwIfCancelled();
    paths.push_back(path);
    // What was saved there since may be the picture itself, retouched beside a copy of it.
    const FileStamp present = readFileStamp(path).value_or(FileStamp());
    if (!mark.hasPrint() || present.changed > saved.changed) continue;
    // All pictures of a page would be read where times are coarse, as on memory cards.
    if (isSameButForCaptions(mark.stamp, present) || isSamePicture(mark, path)) continue;
    const auto [listed, isNew] = folders.try_emplace(getFolderOfPath(path));
    Files& files = listed->second;
    if (isNew) files = filesInPresentFolder(listed->first, noted);
    const auto hasItsName = [&](const auto& file) {
      return getFileNamePart(file.first) == getFileNamePart(path);
    };
    // Where times are coarse, only the print tells the pictures of one second apart.
    const auto isIt = [&](const auto& file) {
      progress.throwIfCancelled();
      return (hasItsName(file) || isSameButForCaptions(mark.stamp, file.second)) &&
             isSamePicture(mark, file.first);
    };
    std::ranges::stable_partition(files, hasItsName);  // There may be copies of it.
    const auto found = std::ranges::find_if(files, isIt);
    if (found != files.end()) paths.back() = found->first;
  }
  return paths;
}
