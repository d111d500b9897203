#include "filing/sidecar.h"

#include <algorithm>
#include <array>
#include <filesystem>

#include "imagefiles/image_files.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

/// "/a/b" for "/a/b.cr2".
std::string withoutExtension(std::string_view path) {
  const PathParts parts = splitPath(path);
  return parts.folder + parts.name;
}

/// As programs and cameras write it. Each spelling costs a look at the disk.
std::array<std::string, 3> spellingsOf(std::string_view extension) {
  const std::string lower(extension), upper = upperCaseText(extension);
  return {lower, upper, upper.substr(0, 1) + lower.substr(1)};
}

std::string findFile(const std::string& stem, std::string_view extension) {
  for (const std::string& spelling : spellingsOf(extension)) {
    std::string path = stem + '.' + spelling;
    if (std::error_code error; std::filesystem::is_regular_file(path, error)) return path;
  }
  return {};
}

/// Another picture of the same name; "a.JPG" and "a.jpg" are two on most disks.
std::string findNamesake(const std::string& picture, std::string_view extension) {
  const std::string stem = withoutExtension(picture) + '.';
  for (const std::string& spelling : spellingsOf(extension)) {
    std::string path = stem + spelling;
    if (path != picture && fileExists(path) && !isSameEntry(path, picture)) return path;
  }
  return {};
}

/// Whose edits an ".xmp" file has: the highest of those that share its name. Programs write their edits into
/// the other pictures themselves, and files of unknown kinds may be anything.
enum class Claim { unknownKind, picture, cameraFile };

Claim claimOf(const ImageFileExtension& kind) {
  return kind.type == EblImageFileType::cameraRaw && kind.text != ".dng" ? Claim::cameraFile : Claim::picture;
}

Claim claimOf(const std::string& picture) {
  for (const ImageFileExtension& kind : imageFileExtensions())
    if (hasExtension(picture, kind.text.substr(1))) return claimOf(kind);
  return Claim::unknownKind;
}

bool isEditOfAnother(const std::string& picture, const LeavesToo& leavesToo) {
  const Claim own = claimOf(picture);
  return std::ranges::any_of(imageFileExtensions(), [&](const ImageFileExtension& kind) {
    const Claim others = claimOf(kind);
    const std::string other = others < own ? "" : findNamesake(picture, kind.text.substr(1));
    return !other.empty() && (others > own || !leavesToo || !leavesToo(other));
  });
}

struct SmallPicture {
  std::string_view cameraFile, extension;
};
constexpr SmallPicture smallPictures[] = {{"crw", "thm"}, {"mrw", "thm"}, {"orf", "thm"}, {"raw", "jpg"}};

/// The small picture that the camera has written for this camera file alone.
std::string findSmallPicture(const std::string& picture, const LeavesToo& leavesToo) {
  const auto own = std::ranges::find_if(
      smallPictures, [&](const SmallPicture& kind) { return hasExtension(picture, kind.cameraFile); });
  if (own == std::end(smallPictures)) return {};
  for (const SmallPicture& kind : smallPictures) {
    const std::string other =
        kind.extension == own->extension ? findNamesake(picture, kind.cameraFile) : std::string();
    if (!other.empty() && (!leavesToo || !leavesToo(other))) return {};
  }
  return findFile(withoutExtension(picture), own->extension);
}

}  // namespace

std::vector<std::string> findSidecars(const std::string& picture, Sidecars kinds,
                                      const LeavesToo& leavesToo) {
  const std::string stem = withoutExtension(picture);
  if (kinds == Sidecars::none || stem == picture || belongsToPicture(picture) || isDirectory(picture))
    return {};
  std::vector<std::string> found;
  const std::string small = findSmallPicture(picture, leavesToo);
  const bool isPicture = hasExtension(small, "jpg");
  if (!isPicture || (kinds == Sidecars::all && !(leavesToo && leavesToo(small))))
    found = {small, isPicture ? findFile(small, "xmp") : ""};
  found.push_back(findFile(picture, "xmp"));
  found.push_back(findFile(picture, "pp3"));
  for (const char* kind : {"xmp", "aae"}) {
    if (std::string edits = findFile(stem, kind); !edits.empty() && !isEditOfAnother(picture, leavesToo))
      found.push_back(std::move(edits));
  }
  std::erase(found, "");
  return found;
}

bool holdsEdits(const std::string& path) {
  return hasExtension(path, "xmp") || hasExtension(path, "pp3") || hasExtension(path, "aae");
}

bool belongsToPicture(const std::string& path) {
  const std::string name = getFileNamePart(path);
  return holdsEdits(path) || hasExtension(path, "thm") || name.starts_with("info.alb") ||
         name == "Thumbs.db" || name == "desktop.ini";
}

std::string sidecarPathFor(std::string_view newPicture, std::string_view picture, std::string_view sidecar) {
  if (sidecar.starts_with(std::string(picture) + '.'))
    return std::string(newPicture).append(sidecar.substr(picture.size()));
  return withoutExtension(newPicture).append(sidecar.substr(withoutExtension(picture).size()));
}
