#pragma once

#include "imagefiles/tags/tag_directory.h"

/// Cameras and programs write tags that others refuse. These get the type that EXIF gives them, or go where
/// their values don't fit it, and what every EXIF directory must have is added.
void repairExifTags(CblTagDirectory& tags);
