#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Some cameras write a small picture beside the camera file, under the same name: ".thm" for CRW, MRW and
// ORF, ".jpg" for RAW. Other programs keep their edits of "a.cr2" in "a.cr2.xmp", "a.cr2.pp3" or "a.xmp", and
// phones theirs in "a.aae". Upper and lower case of the extensions are the same.

/// Which of them go along with their picture. The JPEG file beside a RAW file is also a picture of its own.
enum class Sidecars { all, allButPictures, none };

/// The sidecars that stand beside a picture, without those that another picture still needs: "a.xmp" belongs
/// to the camera file among the pictures of this name, and else to the last of them. `leavesToo` tells which
/// files are filed in the same run.
using LeavesToo = std::function<bool(const std::string& path)>;
std::vector<std::string> findSidecars(const std::string& picture, Sidecars kinds = Sidecars::all,
                                      const LeavesToo& leavesToo = {});

/// Tells whether a file is of the kinds in which other programs keep their edits.
bool holdsEdits(const std::string& path);
/// The same, or the small picture of a camera file, or what albums and file managers keep in a folder: it
/// never comes for itself.
bool belongsToPicture(const std::string& path);

/// Tells where a sidecar of `picture` belongs when that is called `newPicture`. It keeps its own extension.
std::string sidecarPathFor(std::string_view newPicture, std::string_view picture, std::string_view sidecar);
