#pragma once

#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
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
