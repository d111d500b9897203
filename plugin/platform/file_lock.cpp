#include "platform/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/text.h"

namespace {

std::string thisProgram() {
  return std::string(program_invocation_short_name) + " (" + std::to_string(getpid()) + ")";
}

std::string readHolder(int descriptor) {
  char text[256];
  const ssize_t length = pread(descriptor, text, sizeof text, 0);
  return length > 0 ? textFromBytes({text, static_cast<std::size_t>(length)}) : "?";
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
  const std::string holder = thisProgram();
  if (ftruncate(descriptor, 0) == 0) (void)!pwrite(descriptor, holder.data(), holder.size(), 0);
}

void FileLock::release() {
  if (descriptor_ >= 0) close(descriptor_);
  descriptor_ = -1;
}
