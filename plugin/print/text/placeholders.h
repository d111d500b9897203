#pragma once

#include <span>
#include <string_view>

#include "platform/string_table.h"

struct PlaceholderEntry {
  Text label;  ///< The fields of EXIF and IPTC are known by their labels too.
  std::string_view token;
};

struct PlaceholderGroup {
  Text heading;  ///< The general placeholders have none.
  std::span<const PlaceholderEntry> entries;
};

std::span<const PlaceholderGroup> placeholderGroups();
/// The whole token must be equal, with its brackets and its case.
const PlaceholderEntry* findPlaceholder(std::string_view token);
