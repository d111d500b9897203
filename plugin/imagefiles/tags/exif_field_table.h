#pragma once

#include <vector>

#include "imagefiles/tags/exif_fields.h"

/// The 108 fields that the program can show, without values: those of the main directory, then EXIF, GPS and
/// Print Image Matching. `CblImageReader::readExifFields` fills them.
std::vector<ExifField> copyExifFieldTable();

/// Tells whether the field belongs to the short summary of a picture.
bool isInExifSummary(const ExifField& field);
/// The same field with a label for narrow columns, where it has one.
ExifField withShortLabel(ExifField field);
