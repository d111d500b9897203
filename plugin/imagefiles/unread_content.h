#pragma once

#include <string>

/// What a file holds beside the picture that its reader delivers, so that no copy of that picture has it.
enum class UnreadContent { none, pages, layers, channels };

/// Looks at the head of a TIFF or Photoshop file. Other kinds, and files that can't be read, have none.
UnreadContent findUnreadContent(const std::string& path);
