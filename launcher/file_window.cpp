/*
 * Loads a rectangle of the table from the file, lets the caller change it in memory and writes it
 * back on closing or on a move outside it. The last `close` is up to the caller, or the changes
 * are lost.
 */
#include "launcher/file_window.h"

#include <algorithm>

bool FileWindow::shows(const Area& area) const {
  return area.firstByte >= shown_.firstByte && area.endByte <= shown_.endByte &&
         area.firstRow >= shown_.firstRow && area.endRow <= shown_.endRow;
}

std::span<std::byte> FileWindow::windowRow(int y) {
  const auto width = std::size_t(shown_.endByte - shown_.firstByte);
  return std::span(bytes_).subspan(std::size_t(y - shown_.firstRow) * width, width);
}

void FileWindow::moveTo(const Area& area) {
  const bool movesLeft = area.firstByte < shown_.firstByte;
  if (!shows(area)) {
    // This comes before `shown_` changes, which tells where the old bytes go.
    close();
    // It is as wide as it may be, towards the side where the next piece is expected.
    constexpr std::int64_t usualSize = 16 << 20;
    const int rows = std::max(area.endRow - area.firstRow, 1);
    // 100 rows get 167772 bytes each; an area that needs more keeps its own width.
    const std::int64_t width = std::max(area.endByte - area.firstByte, usualSize / rows);
    shown_ = area;
    if (movesLeft) {
      shown_.firstByte = std::max<std::int64_t>(0, area.endByte - width);
    } else {
      shown_.endByte = std::min(rowBytes_, area.firstByte + width);
    }
    bytes_.resize(std::size_t(shown_.endByte - shown_.firstByte) * std::size_t(rows));
    for (int y = shown_.firstRow; y < shown_.endRow; ++y) {
      // The file is read first, because closing also writes back the bytes that the caller left
      // alone.
      seekRow(y);
      file_.read(windowRow(y));
    }
  }
  // `row` counts from this area, even when the window stayed where it was.
  area_ = area;
}

void FileWindow::close() {
  for (int y = shown_.firstRow; y < shown_.endRow; ++y) {
    seekRow(y);
    file_.write(windowRow(y));
  }
  shown_ = {};
}
