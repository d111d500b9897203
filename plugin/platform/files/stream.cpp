#include "platform/files/stream.h"

#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "platform/files/files.h"

namespace {

std::int64_t seekTarget(std::int64_t offset, SeekFrom origin, std::int64_t position, std::int64_t size) {
  std::int64_t target = offset;
  if (origin == SeekFrom::position) target = position + offset;
  if (origin == SeekFrom::end) target = size + std::min<std::int64_t>(offset, 0);
  return std::clamp<std::int64_t>(target, 0, size);
}

}  // namespace

void CblFileStream::setPath(std::string path) {
  close();
  path_ = std::move(path);
  order_ = ByteOrder::little;
}

bool CblFileStream::openForReading(const char* mode) {
  close();
  // A folder can be opened as well, and a pipe waits for a writer.
  std::error_code error;
  const auto type = std::filesystem::status(path_, error).type();
  if (type != std::filesystem::file_type::regular && type != std::filesystem::file_type::not_found)
    return false;
  file_.reset(std::fopen(path_.c_str(), mode));
  // By now the path may lead to another file, or to none.
  if (struct stat file{}; isOpen() && fstat(fileno(file_.get()), &file) == 0) size_ = file.st_size;
  return isOpen();
}

bool CblFileStream::close() {
  if (!file_) return false;
  return std::fclose(file_.release()) == 0;
}

bool CblFileStream::atEnd() {
  return !file_ || tell() >= size();
}

std::size_t CblFileStream::read(void* destination, std::size_t count) {
  return file_ ? std::fread(destination, 1, count, file_.get()) : 0;
}

std::size_t CblFileStream::write(const void* source, std::size_t count) {
  if (!file_) return 0;
  const std::size_t written = std::fwrite(source, 1, count, file_.get());
  size_ = std::max(size_, tell());
  return written;
}

std::int64_t CblFileStream::seek(std::int64_t offset, SeekFrom origin) {
  if (!file_) return -1;
  const std::int64_t target = seekTarget(offset, origin, tell(), size());
  return fseeko(file_.get(), target, SEEK_SET) == 0 ? target : -1;
}

std::int64_t CblFileStream::tell() {
  return file_ ? ftello(file_.get()) : 0;
}

bool CblFileStream::readByteOrderMark() {
  if (!isOpen()) return false;
  const std::int64_t position = tell();
  rewind();
  std::uint16_t mark = 0;
  read(&mark, sizeof mark);
  seek(position, SeekFrom::start);
  if (mark != std::uint16_t(ByteOrder::little) && mark != std::uint16_t(ByteOrder::big)) return false;
  order_ = ByteOrder(mark);
  return true;
}

bool CblMemoryStream::openForReading(const char*) {
  position_ = 0;
  if (open_ || path().empty()) return open_ = true;
  auto contents = readFile(path());
  if (!contents) return false;
  contents_ = std::move(*contents);
  return open_ = true;
}

bool CblMemoryStream::close() {
  const bool wasOpen = open_;
  contents_.clear();
  position_ = 0;
  open_ = false;
  return wasOpen;
}

std::size_t CblMemoryStream::read(void* destination, std::size_t count) {
  if (!open_) return 0;
  count = std::min(count, contents_.size() - position_);
  std::copy_n(contents_.data() + position_, count, static_cast<std::byte*>(destination));
  position_ += count;
  return count;
}

std::size_t CblMemoryStream::write(const void* source, std::size_t count) {
  if (!open_) return 0;
  if (count > contents_.size() - position_) contents_.resize(position_ + count);
  std::copy_n(static_cast<const std::byte*>(source), count, contents_.data() + position_);
  position_ += count;
  return count;
}

std::int64_t CblMemoryStream::seek(std::int64_t offset, SeekFrom origin) {
  if (!open_) return -1;
  const std::int64_t target = seekTarget(offset, origin, tell(), size());
  position_ = static_cast<std::size_t>(target);
  return target;
}
