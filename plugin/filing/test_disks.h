#pragma once

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <functional>
#include <string>
#include <thread>
#include <utility>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/test_steps.h"

/// A folder on another file system than the tests' own, for as long as the object lives.
class OtherDisk {
 public:
  OtherDisk() { folder_ = mkdtemp(folder_.data()) ? folder_ : ""; }
  ~OtherDisk() { deleteFolderAndContents(folder_); }
  OtherDisk(const OtherDisk&) = delete;
  OtherDisk& operator=(const OtherDisk&) = delete;

  std::string at(std::string_view name) const { return joinPath(folder_, name); }

 private:
  std::string folder_ = "/dev/shm/bl-test-XXXXXX";
};

/// A disk with so much room, at a folder that exists, for as long as the object lives.
class SmallDisk {
 public:
  SmallDisk(std::string folder, std::size_t bytes) : folder_(std::move(folder)) {
    const std::string size = "size=" + std::to_string(bytes);
    isMounted_ = mount("none", folder_.c_str(), "tmpfs", 0, size.c_str()) == 0;
  }
  ~SmallDisk() {
    if (isMounted_) umount2(folder_.c_str(), MNT_DETACH);
  }
  SmallDisk(const SmallDisk&) = delete;
  SmallDisk& operator=(const SmallDisk&) = delete;

  /// Only the administrator can mount anything.
  bool isMounted() const { return isMounted_; }

 private:
  std::string folder_;
  bool isMounted_ = false;
};

/// Runs `work` as a user whom permissions stop, also where the tests run as the administrator.
inline void withoutPrivileges(const std::function<void()>& work) {
  std::thread([&] {
    // What a thread has given up never comes back, and the others keep it.
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct none[2]{};
    ASSERT_EQ(syscall(SYS_capset, &header, none), 0);
    work();
  }).join();
}

/// Shows `folder` at `place` too, for this process and those that it starts. It answers false where the
/// system doesn't let users mount anything.
inline bool mountAgain(const std::string& folder, const std::string& place) {
  const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
  if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) return false;
  std::ofstream("/proc/self/setgroups") << "deny";
  std::ofstream("/proc/self/uid_map") << user + ' ' + user + " 1";
  std::ofstream("/proc/self/gid_map") << group + ' ' + group + " 1";
  return mount(folder.c_str(), place.c_str(), nullptr, MS_BIND, nullptr) == 0;
}
