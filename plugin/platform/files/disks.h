#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>

/// The folder where the disk of `folder` is mounted; empty when `folder` doesn't exist.
std::filesystem::path topOfDisk(const std::filesystem::path& folder);
/// Tells whether a disk is mounted at this very folder.
bool isTopOfDisk(const std::filesystem::path& folder);

/// Remembers on which disks folders lie, for as long as some work takes. When a disk is unmounted meanwhile,
/// or wasn't mounted today, an empty folder may stand in its place, and nobody would look for pictures there.
class KnownDisks {
 public:
  /// Answers whether the folder is new here.
  bool add(const std::string& folder);
  /// Throws `WorkFailed` when a folder that was added doesn't lie on its disk.
  void require(const std::string& folder) const;

 private:
  struct Place {
    std::filesystem::path top;
    std::array<std::uint64_t, 3> disk = {};
  };
  std::map<std::string, Place> places_;
};
