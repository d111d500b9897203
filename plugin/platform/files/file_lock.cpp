#include "platform/files/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <array>
#include <cerrno>

#include "platform/record_text.h"

namespace {

std::string thisProgram() {
  return std::string(program_invocation_short_name) + " (" + std::to_string(getpid()) + ")";
}

using HolderField = std::array<char, 64>;

std::string readHolder(int descriptor) {
  HolderField field{};
  return pread(descriptor, field.data(), field.size(), 0) > 0 ? textFromField(field) : "?";
}

}  // namespace

FileLock::FileLock(const std::string& lockFile) {
  const int descriptor = open(lockFile.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
  if (descriptor < 0) return;
  if (flock(descriptor, LOCK_EX | LOCK_NB) != 0) {
    if (errno == EWOULDBLOCK) holder_ = readHolder(descriptor);
    close(descriptor);
    return;
  }
  descriptor_ = descriptor;
  // Only others read it; the lock holds without it.
  HolderField field;
  textToField(thisProgram(), field);
  (void)!pwrite(descriptor, field.data(), field.size(), 0);
}

void FileLock::release() {
  if (descriptor_ >= 0) close(descriptor_);
  descriptor_ = -1;
}
