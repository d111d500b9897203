#include "platform/files/paths.h"

#include <algorithm>

#include "platform/text.h"

PathParts splitPath(std::string_view path) {
  const std::size_t nameStart = path.rfind('/') + 1;  // 0 when there is no folder
  const std::string_view name = path.substr(nameStart);
  std::size_t point = name.rfind('.');
  if (point == 0 || point == std::string_view::npos) point = name.size();
  return {std::string(path.substr(0, nameStart)), std::string(name.substr(0, point)),
          std::string(name.substr(point))};
}

std::string getFileNamePart(std::string_view path) {
  return std::string(path.substr(path.rfind('/') + 1));
}

std::string getFolderOfPath(std::string_view path) {
  std::string folder = splitPath(path).folder;
  while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  return folder == path ? "" : folder;  // nothing lies above "/"
}

bool hasExtension(std::string_view path, std::string_view extension) {
  const std::string own = splitPath(path).extension;
  return !own.empty() && equalsIgnoringCase(std::string_view(own).substr(1), extension);
}

std::string joinPath(std::string_view folder, std::string_view name) {
  if (folder.empty()) return {};
  std::string path(folder);
  if (!path.ends_with('/')) path += '/';
  return path.append(name);
}

std::string replacePathNameAndExt(std::string_view path, std::string_view name, std::string_view extension) {
  std::string changed = splitPath(path).folder.append(name);
  if (!extension.empty() && !extension.starts_with('.')) changed += '.';
  return changed.append(extension);
}

bool isPlainFileName(std::string_view name) {
  constexpr std::size_t longestName = 255;
  const auto isForbidden = [](unsigned char c) { return c < ' ' || c == 0x7F || c == '/' || c == '\\'; };
  return !name.empty() && name != "." && name != ".." && name.size() <= longestName &&
         std::none_of(name.begin(), name.end(), isForbidden);
}

std::optional<std::size_t> findPathByFileName(std::span<const NamedPath> list, std::string_view fileName) {
  const auto found = std::ranges::find_if(list, [&](const NamedPath& entry) {
    return equalsIgnoringCase(getFileNamePart(entry.path), fileName);
  });
  if (found == list.end()) return std::nullopt;
  return static_cast<std::size_t>(found - list.begin());
}
