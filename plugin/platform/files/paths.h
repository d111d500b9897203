#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

// Folder paths that the program makes end with '/', so that a name can be put behind them. An empty path
// stands for one that could not be had.

struct PathParts {
  std::string folder;     ///< with its '/'; empty for a bare name
  std::string name;       ///< without the extension
  std::string extension;  ///< with its point; empty when there is none
};

/// A point at the start of the name doesn't begin an extension.
PathParts splitPath(std::string_view path);

/// The name with its extension.
std::string getFileNamePart(std::string_view path);
/// The folder without the '/' at its end; empty for a bare name.
std::string getFolderOfPath(std::string_view path);
/// `extension` without its point; upper and lower case are the same.
bool hasExtension(std::string_view path, std::string_view extension);

/// A file or folder in a folder, which may end with '/' or not. An empty folder gives an empty path, so that
/// nothing is written elsewhere when a folder could not be had.
std::string joinPath(std::string_view folder, std::string_view name);
/// Another file in the folder of `path`; the extension with or without its point.
std::string replacePathNameAndExt(std::string_view path, std::string_view name,
                                  std::string_view extension = {});

/// Tells whether a name from outside is one plain file name, which can't lead to another folder and which
/// file systems take.
bool isPlainFileName(std::string_view name);

/// A file and the name that lists show for it.
struct NamedPath {
  std::string name;
  std::string path;
};

/// The position of the first entry with this file name, wherever the file stands; upper and lower case are
/// the same.
std::optional<std::size_t> findPathByFileName(std::span<const NamedPath> list, std::string_view fileName);
