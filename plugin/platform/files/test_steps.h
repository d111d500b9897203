#pragma once

#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <functional>

// For tests: what happens between any two steps of a process. A step is a system call that may change files.

inline bool isAtStep(pid_t process) {
  constexpr long lookingOn[] = {SYS_close,   SYS_fcntl,      SYS_fstat,   SYS_fstatfs,
                                SYS_fsync,   SYS_getdents64, SYS_lseek,   SYS_mmap,
                                SYS_madvise, SYS_newfstatat, SYS_pread64, SYS_read};
  ptrace(PTRACE_SETOPTIONS, process, nullptr, PTRACE_O_TRACESYSGOOD);
  __ptrace_syscall_info call{};
  ptrace(PTRACE_GET_SYSCALL_INFO, process, sizeof call, &call);
  return call.op == PTRACE_SYSCALL_INFO_ENTRY && std::ranges::count(lookingOn, long(call.entry.nr)) == 0;
}

/// Runs `work` in a process of its own and stops that before a step, counted from 0, for as long as
/// `meanwhile` takes. That isn't called when the work has fewer steps. The result is the status that the
/// process ends with.
inline int runInterrupted(int step, const std::function<void()>& work,
                          const std::function<void(pid_t process)>& meanwhile) {
  const pid_t child = fork();
  if (child == 0) {
    if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0) raise(SIGSTOP);
    work();
    _exit(0);
  }
  int status = 0;
  for (int steps = 0; waitpid(child, &status, 0) == child && WIFSTOPPED(status);) {
    const bool isThere = isAtStep(child) && steps++ == step;
    if (isThere) meanwhile(child);
    ptrace(isThere ? PTRACE_CONT : PTRACE_SYSCALL, child, nullptr, nullptr);
  }
  return status;
}

/// The answer is false when the work has fewer steps.
inline bool isKilledAtStep(int step, const std::function<void()>& work) {
  return WIFSIGNALED(runInterrupted(step, work, [](pid_t process) { kill(process, SIGKILL); }));
}
