#include "platform/files/disks.h"

#include <fcntl.h>
#include <mntent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <memory>

#include "platform/outcome.h"

/// Two mounts of the same device count as two disks, since no file can be renamed from one to the other.
static std::array<std::uint64_t, 3> diskOf(const std::filesystem::path& path) {
  struct statx entry {};
  statx(AT_FDCWD, path.c_str(), 0, STATX_MNT_ID, &entry);
  return {entry.stx_dev_major, entry.stx_dev_minor, entry.stx_mnt_id};
}

std::filesystem::path topOfDisk(const std::filesystem::path& folder) {
  std::error_code missing;
  std::filesystem::path top = canonical(folder, missing);
  while (top.has_relative_path() && diskOf(top.parent_path()) == diskOf(top)) top = top.parent_path();
  return top;
}

bool isTopOfDisk(const std::filesystem::path& folder) {
  std::error_code missing;
  return equivalent(topOfDisk(folder), folder, missing);
}

/// The folder around `folder` where the computer's table mounts a disk, when that isn't mounted now.
static std::filesystem::path topOfMissingDisk(const std::filesystem::path& folder) {
  std::error_code missing;
  const std::filesystem::path place = canonical(folder, missing);
  const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/etc/fstab", "re"), endmntent);
  mntent entry{};
  std::array<char, 4096> line{};
  while (table && getmntent_r(table.get(), &entry, line.data(), int(line.size()))) {
    // Only folders on the way are looked at, since a server that is away would hold up whoever asks for it.
    const std::filesystem::path top = entry.mnt_dir;
    if (top.is_absolute() && std::ranges::mismatch(top, place).in1 == top.end() && !isTopOfDisk(top))
      return top;
  }
  return {};
}

bool KnownDisks::add(const std::string& folder) {
  const auto [known, isNew] = places_.try_emplace(folder);
  if (!isNew) return false;
  known->second.top = topOfMissingDisk(folder);
  if (known->second.top.empty()) known->second = {topOfDisk(folder), diskOf(folder)};
  return true;
}

void KnownDisks::require(const std::string& folder) const {
  const auto known = places_.find(folder);
  // Seeking the top takes long on a server, and this is asked for each file.
  if (known == places_.end() || known->second.top.empty() || diskOf(folder) == known->second.disk) return;
  // The disk may have been mounted anew.
  if (const std::filesystem::path now = topOfDisk(folder); !now.empty() && now != known->second.top)
    throw WorkFailed("Der Datenträger des Zielordners ist nicht mehr da.");
}
