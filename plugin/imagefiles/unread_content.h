#pragma once

#include <string>

/// What a file holds beside the picture that its reader delivers, so that no copy of that picture has it.
enum class UnreadContent {
  none,
  pages,
  layers,
  channels,
  film,      ///< behind the picture, as phones write it
  notes,     ///< ratings, keywords or edits of other programs
  pictures,  ///< such as the second one of a pair; smaller copies for quick views don't count
  unknown,   ///< the file couldn't be looked through
};

/// Camera files, which always hold more than any picture made from them, count as having nothing.
UnreadContent findUnreadContent(const std::string& path);
