#include "filing/sidecar.h"

#include <algorithm>
#include <filesystem>

#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

std::string findBeside(const std::string& picture, std::string_view extension) {
  const PathParts parts = splitPath(picture);
  const std::string upper = upperCaseText(extension);
  // Each bit of `spelling` makes one letter a capital.
  for (unsigned spelling = 0; spelling < 1U << upper.size(); ++spelling) {
    std::string path = parts.folder + parts.name + '.';
    for (std::size_t i = 0; i < upper.size(); ++i) path += spelling >> i & 1U ? upper[i] : extension[i];
    if (std::error_code error; std::filesystem::is_regular_file(path, error)) return path;
  }
  return {};
}

/// Programs write their edits into these themselves. An ".xmp" file of the same name belongs to the camera
/// file that they come from.
bool hasRoomForEdits(const std::string& picture) {
  constexpr std::string_view kinds[] = {"jpg", "jpeg", "jpe", "tif", "tiff", "psd",
                                        "dng", "jp2",  "jpx", "jpf", "xmp",  "thm"};
  return std::ranges::any_of(kinds, [&](std::string_view kind) { return hasExtension(picture, kind); });
}

}  // namespace

std::string findSidecar(const std::string& picture) {
  struct Kind {
    std::string_view picture, sidecar;
  };
  constexpr Kind kinds[] = {{"crw", "thm"}, {"mrw", "thm"}, {"orf", "thm"}, {"raw", "jpg"}};
  for (const Kind& kind : kinds) {
    if (!hasExtension(picture, kind.picture)) continue;
    if (std::string found = findBeside(picture, kind.sidecar); !found.empty()) return found;
  }
  return splitPath(picture).extension.empty() || hasRoomForEdits(picture) ? "" : findXmpFile(picture);
}

std::string findXmpFile(const std::string& picture) {
  return findBeside(picture, "xmp");
}

std::string sidecarPathFor(std::string_view picture, std::string_view sidecar) {
  const PathParts parts = splitPath(picture);
  return parts.folder + parts.name + splitPath(sidecar).extension;
}
