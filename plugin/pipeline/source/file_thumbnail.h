#pragma once

#include <optional>
#include <string>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"
#include "settings/preferences.h"

/// A picture of 24 bits for choosers, no side longer than `side`: upright, and in sRGB like the rest of the
/// desktop, whatever gamma and profile the file has. Empty when the file can't be read. An `orientation`
/// takes the place of the file's own.
Bitmap readFileThumbnail(const std::string& path, int side, const PreferencesRecord& preferences,
                         std::optional<PreviewOrientation> orientation = {});
