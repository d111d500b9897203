#include "filing/sidecar.h"

#include <filesystem>

#include "platform/files/paths.h"
#include "platform/text.h"

std::string findSidecar(const std::string& picture) {
  struct Kind {
    std::string_view picture, sidecar;
  };
  constexpr Kind kinds[] = {{"crw", "thm"}, {"mrw", "thm"}, {"orf", "thm"}, {"raw", "jpg"}};
  for (const Kind& kind : kinds) {
    if (!hasExtension(picture, kind.picture)) continue;
    const PathParts parts = splitPath(picture);
    const std::string upper = upperCaseText(kind.sidecar);
    // Each bit of `spelling` makes one letter a capital.
    for (unsigned spelling = 0; spelling < 1U << upper.size(); ++spelling) {
      std::string path = parts.folder + parts.name + '.';
      for (std::size_t i = 0; i < upper.size(); ++i) path += spelling >> i & 1U ? upper[i] : kind.sidecar[i];
      if (std::error_code error; std::filesystem::is_regular_file(path, error)) return path;
    }
  }
  return {};
}

std::string sidecarPathFor(std::string_view picture, std::string_view sidecar) {
  const PathParts parts = splitPath(picture);
  return parts.folder + parts.name + splitPath(sidecar).extension;
}
