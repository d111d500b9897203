#pragma once

#include <span>
#include <string>
#include <vector>

#include "imagefiles/picture_print.h"
#include "platform/progress.h"

struct NotedPicture {
  PictureMark mark;
  std::string path;
};

/// Tells where the pictures stand that a document names: they may have been renamed since, or their folders.
/// One that is nowhere keeps its path. Without a document only those are looked for whose names nobody has
/// taken.
std::vector<std::string> findRenamedPictures(std::span<const NotedPicture> noted, const std::string& document,
                                             const Progress& progress = {});
