#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

/// Ways to turn a JPEG picture without decoding it, under their usual numbers.
enum class JpegTransform {
  flipHorizontally = 1,
  flipVertically = 2,
  transpose = 3,
  transverse = 4,
  rotate90 = 5,  ///< clockwise
  rotate180 = 6,
  rotate270 = 7,
};

// Blocks that are cut by the right or lower edge can't be moved and are dropped when they would come to lie
// inside the picture.

/// Turns the picture in the file and keeps its metadata and file times. After a failure the file is as it
/// was.
bool transformJpegFileLossless(const std::string& path, JpegTransform transform);

/// The turned picture without its metadata; nothing when the data are no JPEG picture of 8 bits.
std::optional<std::vector<std::byte>> transformJpegInMemory(std::span<const std::byte> jpeg,
                                                            JpegTransform transform);
