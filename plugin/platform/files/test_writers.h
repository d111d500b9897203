#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <iterator>
#include <string>

/// From now on the system says to no thread who writes a file, as for the files of other users.
inline void hideWriters() {
  sock_filter filter[] = {BPF_STMT(BPF_LD | BPF_ABS, offsetof(seccomp_data, nr)),
                          BPF_JUMP(BPF_JMP | BPF_JEQ, SYS_fcntl, 0, 3),
                          BPF_STMT(BPF_LD | BPF_ABS, offsetof(seccomp_data, args[1])),
                          BPF_JUMP(BPF_JMP | BPF_JEQ, F_SETLEASE, 0, 1),
                          BPF_STMT(BPF_RET, SECCOMP_RET_ERRNO | EACCES),
                          BPF_STMT(BPF_RET, SECCOMP_RET_ALLOW)};
  const sock_fprog program{std::size(filter), filter};
  ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
  ASSERT_EQ(syscall(SYS_seccomp, SECCOMP_SET_MODE_FILTER, SECCOMP_FILTER_FLAG_TSYNC, &program), 0);
}

/// Runs the test's `work` in a process of its own where writers are hidden.
inline void withHiddenWriters(const std::function<void()>& work) {
  const auto run = [&] {
    hideWriters();
    work();
    _exit(testing::Test::HasFailure());
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

/// The file was last written to that long ago.
inline void setAge(const std::string& path, std::chrono::milliseconds age) {
  std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - age);
}
