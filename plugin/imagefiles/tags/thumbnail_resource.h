#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imaging/image_view.h"

/// A small picture of red, green, blue pixels as the JPEG image resource that editors and viewers show. Its
/// length is even.
std::vector<std::byte> makeThumbnailResource(ImageView<const std::uint8_t> pixels);
