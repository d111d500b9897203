#include "imagefiles/output/output_file.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <system_error>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/write_error.h"
#include "platform/string_table.h"

WorkFailed writeFailure(const std::string& path, const std::string& reason) {
  return WorkFailed(fillText(Text::fileNotWritten, {path, reason}));
}

WorkFailed writeFailure(const std::string& path, int error) {
  return writeFailure(path, describeWriteError(error));
}

void refuseSourceAsTarget(const std::string& path, const OutputMetadata& metadata) {
  for (const std::string& source : metadata.sourcePaths) {
    std::error_code missing;
    if (std::filesystem::equivalent(path, source, missing))
      throw writeFailure(path, stringText(Text::fileIsSource));
  }
}

void refuseLongerSides(const std::string& path, const RowFormat& format, int longestSide) {
  if (std::max(format.width, format.height) > longestSide)
    throw writeFailure(path, fillText(Text::sideTooLong, {std::to_string(longestSide)}));
}

OutputFile::OutputFile(std::string path, std::vector<std::string> replaced)
    : path_(std::move(path)),
      replaced_(std::move(replaced)),
      file_(path_, std::ranges::count(replaced_, path_) != 0) {
  check(file_.isGood());
}

void OutputFile::check(bool succeeded) const {
  if (!succeeded) throw writeFailure(path_, file_.isGood() ? EIO : file_.error());
}

void OutputFile::append(std::span<const std::byte> bytes) {
  check(file_.write(bytes));
}

void OutputFile::appendFile(OutputFile& spool) {
  constexpr std::int64_t pieceBytes = 256 << 10;
  const std::int64_t end = spool.size();
  std::vector<std::byte> piece;
  for (spool.file_.seek(0); spool.size() < end;) {
    piece.resize(std::size_t(std::min(pieceBytes, end - spool.size())));
    spool.check(spool.file_.read(piece));
    append(piece);
  }
}

void OutputFile::replace(std::int64_t position, std::span<const std::byte> bytes) {
  const std::int64_t end = size();
  file_.seek(position);
  check(file_.write(bytes));
  file_.seek(end);
}

void OutputFile::requireSpace(std::int64_t bytes) const {
  const auto free = getVolumeFreeSpace(splitPath(path_).folder + ".");
  if (free && *free < bytes) throw writeFailure(path_, ENOSPC);
}

void OutputFile::requirePlace() const {
  if (file_.isPlaceTaken()) throw writeFailure(path_, EEXIST);
}

void OutputFile::commit() {
  check(file_.commit());
}

void OutputFile::commitWith(std::deque<OutputFile>& others) {
  std::vector<NewFile*> files;
  for (OutputFile& other : others) files.push_back(&other.file_);
  if (file_.commitAfter(files)) return;
  for (const OutputFile& other : others) other.check(other.file_.isGood());
  check(false);
}
