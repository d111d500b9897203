#pragma once

#include <sched.h>
#include <sys/mount.h>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <string>

#include "platform/files/files.h"
#include "platform/files/paths.h"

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

/// Runs `work` in a process of its own and kills that after so many system calls. The answer is false when
/// the work ended before.
inline bool isKilledAtStep(int step, const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0) raise(SIGSTOP);
    work();
    _exit(0);
  }
  int status = 0;
  // A traced process stops before and behind each call.
  for (int stops = 0; waitpid(child, &status, 0) == child && WIFSTOPPED(status); ++stops) {
    if (stops < 2 * step) {
      ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
    } else {
      kill(child, SIGKILL);
    }
  }
  return WIFSIGNALED(status);
}
