#pragma once

#include <string>

#include "imagefiles/tags/tag_directory.h"
#include "platform/files/stream.h"

/// What came of reading the tags of a file. Damaged tags are left out; the result names the first damage.
enum class TagReadResult {
  done = 0,
  unknownFile = 1,      ///< neither TIFF nor JPEG
  noTags = 2,           ///< no TIFF structure, or none in front of the pixels of a JPEG file
  unknownType = 5,      ///< a tag of a field type that TIFF doesn't have
  cutOff = 7,           ///< a directory or a value lies outside the file
  noSuchDirectory = 10  ///< the file has fewer pictures
};

/// Fills the directory with the main, EXIF and GPS tags of a TIFF or JPEG file; `page` counts the pictures of
/// a TIFF file from 0.
TagReadResult readExifFromStream(CblTagDirectory& tags, CblFileStream& stream, int page = 0);
/// The same for a TIFF structure anywhere in a stream.
TagReadResult readExifFromBlock(CblTagDirectory& tags, CblFileStream& stream, std::int64_t position,
                                std::int64_t length);
