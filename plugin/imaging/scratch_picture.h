#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "imaging/row_source.h"
#include "platform/progress.h"

/// A whole picture in a private file without a name, for steps that need more than a band and mustn't take
/// memory for it. Rows are line-planar and zero until written. Several threads may use different rows at
/// once. Every operation throws `WorkFailed` when the disk refuses.
class ScratchPicture {
 public:
  /// `folder` is the user's for temporary files; when there is no such folder, that of the system serves.
  ScratchPicture(const RowFormat& format, const std::string& folder);
  ~ScratchPicture();
  ScratchPicture(const ScratchPicture&) = delete;
  ScratchPicture& operator=(const ScratchPicture&) = delete;

  const RowFormat& format() const { return format_; }
  const std::string& folder() const { return folder_; }
  /// Gives a path by which this process can open the file, for a library that wants a path.
  std::string path() const;

  template <class Sample>
  void read(int firstRow, ImageView<Sample> band) const {
    forEachRun(firstRow, band, [&](std::int64_t at, auto run) { readAt(at, std::as_writable_bytes(run)); });
  }
  template <class Sample>
  void write(int firstRow, ImageView<Sample> band) {
    forEachRun(firstRow, band, [&](std::int64_t at, auto run) { writeAt(at, std::as_bytes(run)); });
  }

 private:
  /// Rows without gaps between them go to the disk in one piece.
  template <class Sample, class Transfer>
  void forEachRun(int firstRow, ImageView<Sample> band, Transfer transfer) const {
    assert(std::int64_t(band.rowSamples() * sizeof(Sample)) == format_.rowBytes());
    assert(firstRow >= 0 && firstRow + band.rows <= format_.height);
    const int together = band.stride == std::ptrdiff_t(band.rowSamples()) ? band.rows : 1;
    for (int y = 0; y < band.rows; y += together) {
      transfer((firstRow + y) * format_.rowBytes(),
               std::span(band.row(y).data(), band.rowSamples() * std::size_t(together)));
    }
  }
  template <class Bytes, class Transfer>
  void transferAll(std::int64_t position, Bytes bytes, Transfer transfer) const;
  void readAt(std::int64_t position, std::span<std::byte> bytes) const;
  void writeAt(std::int64_t position, std::span<const std::byte> bytes);
  [[noreturn]] void fail(int error) const;

  RowFormat format_;
  std::string folder_;
  int file_ = -1;
};

/// Takes all rows of `source`.
std::unique_ptr<ScratchPicture> keepWholePicture(RowSource& source, const std::string& folder,
                                                 Progress& progress);
Rows rowsOfScratchPicture(std::shared_ptr<const ScratchPicture> picture);
