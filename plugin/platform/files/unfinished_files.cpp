#include "platform/files/unfinished_files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/files/files.h"
#include "platform/files/new_file.h"
#include "platform/files/paths.h"

namespace {

using Status = struct stat;

constexpr std::string_view unfinishedMark = "~BLTemp", keptMark = "~BLKept";
constexpr char heldNameMark = '=';

/// Only a process of this machine can be seen to have ended. Others may write to a shared folder too.
const std::string& thisMachine() {
  static const std::string name = [] {
    utsname system{};
    uname(&system);
    const std::string id = readTextFile("/etc/machine-id").value_or("") + system.nodename;
    return std::to_string(std::hash<std::string>()(id));
  }();
  return name;
}

/// Tells whether the name was made with this mark, on this machine, by a process that has ended.
bool isOfEndedProcess(std::string_view name, std::string_view mark) {
  if (!name.starts_with(mark)) return false;
  name.remove_prefix(mark.size());
  if (!name.starts_with(thisMachine() + '-')) return false;
  const char* const end = name.data() + name.size();
  pid_t process = 0;
  unsigned number = 0;
  const auto [dash, noProcess] = std::from_chars(name.data() + thisMachine().size() + 1, end, process);
  if (noProcess != std::errc() || dash == end || *dash != '-') return false;
  const auto [rest, noNumber] = std::from_chars(dash + 1, end, number);
  return noNumber == std::errc() && rest == end && process > 0 && kill(process, 0) != 0 && errno == ESRCH;
}

/// Within a container the processes of others can't be seen, but their locks can.
bool isLockFree(const std::string& path) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC);
  if (descriptor < 0) return false;
  const bool isFree = flock(descriptor, LOCK_SH | LOCK_NB) == 0;
  close(descriptor);
  return isFree;
}

/// The names in a folder that fit. Folders are swept often, and may hold very many files.
template <class Fits>
std::vector<std::string> namesIn(const std::string& folder, const Fits& fits) {
  std::vector<std::string> names;
  const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  while (const dirent* entry = entries ? readdir(entries.get()) : nullptr)
    if (fits(std::string_view(entry->d_name))) names.emplace_back(entry->d_name);
  return names;
}

/// Tells whether a file took its place in the run that was killed, just before that run's last one would
/// have. One that was copied there since then may be older, but hasn't stood there for as long.
bool isOfKilledRun(const Status& file, const Status& last) {
  constexpr std::int64_t slowestDisk = 10;  // seconds
  return std::max(file.st_mtim.tv_sec, file.st_ctim.tv_sec) <= last.st_mtim.tv_sec + slowestDisk;
}

/// Other files were taking the places of these. While the last of them is unfinished, the old ones belong
/// back.
void settleKeptFiles(const std::string& folder) {
  const std::string last = replacePathNameAndExt(
      folder, std::string(unfinishedMark) + getFileNamePart(folder).substr(keptMark.size()));
  Status lastFile{};
  const bool belongBack = lstat(last.c_str(), &lastFile) == 0 && lastFile.st_nlink == 1;
  if (belongBack && !isLockFree(last)) return;
  const auto isFile = [](std::string_view name) { return name != "." && name != ".."; };
  for (const std::string& name : namesIn(folder, isFile)) {
    const std::string kept = joinPath(folder, name), place = replacePathNameAndExt(folder, name);
    Status now{};
    if (lstat(place.c_str(), &now) != 0) {
      renameWithoutReplacing(kept, place);
    } else if (!belongBack) {
      unlink(kept.c_str());
    } else if (isOfKilledRun(now, lastFile)) {
      rename(kept.c_str(), place.c_str());
    } else {
      renameWithoutReplacing(kept, makeUniqueFileName(place));
    }
  }
  rmdir(folder.c_str());
}

/// Removes the empty file whose name was held when the program was killed.
void giveUpHeldName(const std::string& note, const std::string& holder) {
  constexpr std::int64_t coarsestClock = 2;  // seconds, on memory sticks
  Status noted{}, held{};
  if (lstat(note.c_str(), &noted) == 0 && lstat(holder.c_str(), &held) == 0 && S_ISREG(held.st_mode) &&
      held.st_size == 0 && std::abs(held.st_mtim.tv_sec - noted.st_mtim.tv_sec) <= coarsestClock)
    unlink(holder.c_str());
}

void removeUnfinishedFile(const std::string& path) {
  if (!isLockFree(path) || fileExists(keptFolderOf(path))) return;
  const std::string name = getFileNamePart(path);
  if (const std::size_t mark = name.find(heldNameMark); mark != std::string::npos)
    giveUpHeldName(path, replacePathNameAndExt(path, name.substr(mark + 1)));
  unlink(path.c_str());
}

}  // namespace

std::string unfinishedNameBeside(const std::string& path) {
  static std::atomic<unsigned> count = 0;
  return replacePathNameAndExt(path, std::string(unfinishedMark) + thisMachine() + '-' +
                                         std::to_string(getpid()) + '-' + std::to_string(++count));
}

std::string keptFolderOf(const std::string& unfinished) {
  return replacePathNameAndExt(
      unfinished, std::string(keptMark) + getFileNamePart(unfinished).substr(unfinishedMark.size()));
}

std::string noteOfHeldName(const std::string& target) {
  return unfinishedNameBeside(target) + heldNameMark + getFileNamePart(target);
}

void sweepUnfinishedFilesBeside(const std::string& path) {
  const std::string folder = splitPath(behindLinks(path)).folder + "./";
  const auto isKeptFolder = [](std::string_view name) { return isOfEndedProcess(name, keptMark); };
  const auto isUnfinished = [](std::string_view name) {
    // The results of hot folders are hidden.
    if (name.starts_with('.')) name.remove_prefix(1);
    return isOfEndedProcess(name.substr(0, name.find(heldNameMark)), unfinishedMark);
  };
  const std::vector<std::string> left =
      namesIn(folder, [&](std::string_view name) { return isKeptFolder(name) || isUnfinished(name); });
  // What stood aside comes first, because only an unfinished file tells where it belongs.
  for (const std::string& name : left)
    if (isKeptFolder(name)) settleKeptFiles(folder + name);
  for (const std::string& name : left)
    if (isUnfinished(name)) removeUnfinishedFile(folder + name);
}
