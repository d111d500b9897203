#pragma once

#include <span>
#include <vector>

#include "albums/album.h"
#include "thumbnails/folder_listing.h"

/// Gives each entry the file that its picture is in by now, whatever other programs or a sudden end have made
/// of the names. Entries whose pictures are gone go. The answer tells whether anything has changed.
bool findPicturesAgain(std::vector<AlbumEntry>& entries, std::span<const PictureFile> files);

/// Tells whether the file with this stamp is still the one that was noted, though the program may have
/// written into it.
bool isStillNoted(const FileStamp& noted, const FileStamp& file);
