#include "platform/named_path.h"

#include <algorithm>

#include "platform/paths.h"
#include "platform/text.h"

std::optional<std::size_t> findPathByFileName(std::span<const NamedPath> list, std::string_view fileName) {
  const auto found = std::ranges::find_if(list, [&](const NamedPath& entry) {
    return equalsIgnoringCase(getFileNamePart(entry.path), fileName);
  });
  if (found == list.end()) return std::nullopt;
  return static_cast<std::size_t>(found - list.begin());
}
