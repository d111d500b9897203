/*
 * Keeps a whole picture in an unlinked temporary file that lives as long as its descriptor. Reads
 * and writes carry their own position and share no file offset, which lets threads work on
 * different rows. A picture is filled band by band from a row source and can then serve as a
 * source of rows itself.
 */
#include "imaging/scratch_picture.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/files/write_error.h"
#include "platform/string_table.h"

ScratchPicture::ScratchPicture(const RowFormat& format, const std::string& folder)
    : format_(format), folder_(isDirectory(folder) ? folder : systemTemporaryFolder()) {
  std::string name = joinPath(folder_, "brightlane-picture-XXXXXX");
  // Replaces the X's inside `name`, so the unlink below needs this same string. O_CLOEXEC keeps
  // the descriptor out of programs started later.
  file_ = mkostemp(name.data(), O_CLOEXEC);
  if (file_ < 0) fail(errno);
  unlink(name.c_str());  // at once, so that not even a kill leaves the pixels behind
  // Gives the file its full size, so rows not yet written read as zeros instead of hitting the
  // end.
  if (ftruncate(file_, format.rowBytes() * format.height) != 0) {
    // The destructor doesn't run when a constructor throws, so the file is closed here; `close`
    // may change errno, hence the copy.
    const int error = errno;
    close(file_);
    fail(error);
  }
}

ScratchPicture::~ScratchPicture() {
  close(file_);
}

std::string ScratchPicture::path() const {
  // Valid only while this object lives, since the number belongs to its open descriptor.
  return "/proc/self/fd/" + std::to_string(file_);
}

/// `transfer` is `pread` or `pwrite`, which may do less than they are asked.
template <class Bytes, class Transfer>
void ScratchPicture::transferAll(std::int64_t position, Bytes bytes, Transfer transfer) const {
  while (!bytes.empty()) {
    const ssize_t count = transfer(file_, bytes.data(), bytes.size(), position);
    if (count < 0 && errno == EINTR) continue;
    // A count of 0 would repeat forever, for instance when reading past the end, so it becomes an
    // I/O error.
    if (count <= 0) fail(count < 0 ? errno : EIO);
    bytes = bytes.subspan(std::size_t(count));
    position += count;
  }
}

void ScratchPicture::readAt(std::int64_t position, std::span<std::byte> bytes) const {
  transferAll(position, bytes, pread);
}

void ScratchPicture::writeAt(std::int64_t position, std::span<const std::byte> bytes) {
  transferAll(position, bytes, pwrite);
}

void ScratchPicture::fail(int error) const {
  throw WorkFailed(fillText(Text::scratchFileFailed, {folder_, describeWriteError(error)}));
}

std::unique_ptr<ScratchPicture> keepWholePicture(RowSource& source, const std::string& folder,
                                                 Progress& progress) {
  auto picture = std::make_unique<ScratchPicture>(source.format(), folder);
  forEachBand(source, [&](auto band, int firstRow) {
    picture->write(firstRow, band);
    progress.report(firstRow + band.rows, source.format().height);
  });
  return picture;
}

Rows rowsOfScratchPicture(std::shared_ptr<const ScratchPicture> picture) {
  // Copied before the lambda takes `picture` over by move. The lambda then shares ownership, which
  // keeps the file open as long as the rows exist.
  const RowFormat format = picture->format();
  return makeRows(format,
                  [picture = std::move(picture)](auto band, int firstRow) { picture->read(firstRow, band); });
}
