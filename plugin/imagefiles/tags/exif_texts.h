#pragma once

#include <string>

#include "imagefiles/tags/exif_fields.h"

struct ExifFieldText {
  std::string label, value;
};

/// A field as people read it: "Belichtungszeit", "1/60 Sec". The value has at most 255 bytes.
ExifFieldText formatExifFieldText(const ExifField& field);
