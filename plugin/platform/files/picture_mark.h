#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/file_stamp.h"

/// What a note about a picture says of the file that it was made for. Paths are reused; by its mark the note
/// finds that very picture again, and no other. The mark is stored as it stands.
struct PictureMark {
  FileStamp stamp = {};
  /// A short print of the file's content. Nearly all of it stays when a program writes captions or other tags
  /// into the file, or moves them within it. 0: this part of the file says nothing.
  std::array<std::uint32_t, 16> content = {};

  bool operator==(const PictureMark&) const = default;
};
static_assert(sizeof(PictureMark) == 80);

/// Reads 1 MB at most. A file that can't be read has no mark.
std::optional<PictureMark> markPicture(const std::string& path);

/// Two numbers of a mark, for the name of a note. 0 stands for nothing.
using PictureKey = std::array<std::uint32_t, 2>;
PictureKey keyOf(const PictureMark& mark);
/// The names of this picture's notes have one of these at least, also when captions were written into it
/// since. Those of a large file are read much faster than the whole mark.
std::vector<std::uint32_t> readNumbersToFind(const std::string& path);

/// A picture that was saved anew or developed otherwise is another one.
bool haveSameContent(const PictureMark& a, const PictureMark& b);
/// A mark that was noted for this picture has the same content as one of these. Small files are marked
/// otherwise than large ones, and captions can make one of the other.
std::vector<PictureMark> marksToFind(const std::string& path);

/// Tells whether the file is the marked picture. It is read only when its size or time has changed.
bool isSamePicture(const PictureMark& noted, const std::string& path);
