#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/byte_reader.h"

/// One entry of a Photoshop image-resource block. The name is as stored, mostly empty.
struct ImageResource {
  std::string name;
  std::vector<std::byte> data;
};

namespace ImageResourceId {
constexpr int resolution = 1005, iptc = 1028, colorProfile = 1039, versionInfo = 1057;
constexpr int thumbnail = 1036, thumbnailWithRedAndBlueSwapped = 1033;
constexpr int firstPath = 2000, lastPath = 2998;
/// This is one of the ids that are free for plug-ins. It holds the program's own maker note, which in its tag
/// other programs would take for that of a camera.
constexpr int ownMakerNote = 4500;
}  // namespace ImageResourceId

/// The first resource with the id. A damaged block is searched as far as it can be read.
std::optional<ImageResource> findImageResource(std::span<const std::byte> block, int id);

/// The block with other data in the first resource of this id; without one it is added. All else stays to the
/// byte, also what follows a damage.
std::vector<std::byte> withImageResource(std::span<const std::byte> block, int id,
                                         std::span<const std::byte> data);

/// Appends one resource to a big-endian block.
void writeImageResource(ByteWriter& block, int id, std::span<const std::byte> data,
                        std::string_view name = {});
