#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imagefiles/tags/tag_directory.h"
#include "platform/string_table.h"

/// One line of image information: where its value stands in a file, and the value.
struct ExifField {
  std::uint16_t directory =
      0;                  ///< pointer tag of the directory, or the tag itself when it is in the main one
  std::uint16_t tag = 0;  ///< the tag inside that directory; 0 in the main one
  Text label = Text::none;
  TagType type = TagType::undefined;
  std::vector<std::byte> value = {};  ///< in the program's byte order; empty = not in the file
};
