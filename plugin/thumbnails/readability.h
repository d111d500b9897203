#pragma once

#include "thumbnails/folder_listing.h"

struct UnturnedThumbnail;

enum class Readability {
  unknown,
  readable,
  refused,  ///< it may be a sound file of a kind that isn't read here, or one that the user may not read
  damaged,
};

/// Says why a file gave no thumbnail. The user can delete all damaged files at once, so in doubt a file is
/// only refused.
Readability judgeUnreadFile(const PictureFile& file, const UnturnedThumbnail& attempt);
