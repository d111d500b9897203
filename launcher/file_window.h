#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/files/new_file.h"

/// A part of a table of rows in a file that is held in memory, so that many narrow pieces reach the file as a
/// few long ones.
class FileWindow {
 public:
  FileWindow(NewFile& file, std::int64_t start, std::int64_t rowBytes)
      : file_(file), start_(start), rowBytes_(rowBytes) {}

  struct Area {
    std::int64_t firstByte = 0, endByte = 0;  ///< of each row
    int firstRow = 0, endRow = 0;
  };
  /// Moves the window unless it shows the area already.
  void moveTo(const Area& area);
  /// A row of the area that the window was moved to last.
  std::span<std::byte> row(int y) {
    return windowRow(y).subspan(std::size_t(area_.firstByte - shown_.firstByte));
  }
  /// Writes what is in the window and closes it.
  void close();

 private:
  bool shows(const Area& area) const;
  std::span<std::byte> windowRow(int y);
  void seekRow(int y) { file_.seek(start_ + y * rowBytes_ + shown_.firstByte); }

  NewFile& file_;
  std::int64_t start_, rowBytes_;
  Area shown_, area_;
  std::vector<std::byte> bytes_;
};
