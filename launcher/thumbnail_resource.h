#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

#include "launcher/picture_format.h"

/// A small JPEG version of the picture, wrapped as the image resource that editors and viewers show.
/// `readRow` gives the rows as they stand in the file.
std::vector<std::byte> makeThumbnailResource(
    const PictureFormat& format, const std::function<void(int y, std::span<std::byte> row)>& readRow);
