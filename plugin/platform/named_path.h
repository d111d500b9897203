#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

/// A file and the name that lists show for it.
struct NamedPath {
  std::string name;
  std::string path;
};

/// The position of the first entry with this file name, wherever the file stands; upper and lower case are
/// the same.
std::optional<std::size_t> findPathByFileName(std::span<const NamedPath> list, std::string_view fileName);
