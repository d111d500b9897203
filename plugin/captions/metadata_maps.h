#pragma once

#include <map>
#include <string>

#include "imagefiles/tags/exif_fields.h"

// What a picture file says about itself, for the placeholders of printed texts. Any thread may ask. A file
// that is missing or says nothing gives an empty map.

/// The key is the id of the field's label; `formatExifFieldText` makes the text.
std::map<int, ExifField> readExifFieldMap(const std::string& path);

/// The key is record * 256 + dataset, and texts are UTF-8 with "\n" between lines. A repeated dataset keeps
/// its last value.
std::map<int, std::string> readIptcFieldMap(const std::string& path);
