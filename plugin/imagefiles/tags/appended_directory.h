#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "imagefiles/tags/tiff_metadata.h"

// Tags are changed by appending a new directory to a TIFF structure. All old bytes keep their places, so that
// whatever points to them stays right, also from within a maker note.

struct AppendedDirectory {
  std::vector<std::byte>
      bytes;                   ///< They follow the structure's last byte, and end with the link to the next.
  std::uint32_t position = 0;  ///< The link that led to the old directory must lead here.
};

/// A copy of `directory` with these tags, for a structure of `length` bytes. Throws `DataError` when TIFF's
/// positions don't reach that far.
AppendedDirectory appendDirectory(const TiffDirectory& directory, std::span<const TagEntry> tags,
                                  ByteOrder order, std::int64_t length);

/// The TIFF structure of an EXIF segment with these tags in its first directory. Throws `DataError`.
std::vector<std::byte> withAppendedTags(std::vector<std::byte> structure, std::span<const TagEntry> tags);

TagEntry textTag(std::uint16_t tag, std::string_view text);
/// The IPTC tag has the type of numbers, as in the files of other programs.
TagEntry iptcTag(std::vector<std::byte> iptc);
