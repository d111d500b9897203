#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "imagefiles/picture_print.h"
#include "platform/progress.h"

/// Finds pictures again that were renamed, or whose folders were, since a document named them. Without a
/// document only those are looked for whose names nobody has taken.
class RenamedPictures {
 public:
  explicit RenamedPictures(const std::string& document = {})
      : document_(readFileStamp(document).value_or(FileStamp())) {}

  /// The path is empty when the picture stands where it was, or is nowhere in its folder.
  std::string find(const PictureMark& mark, const std::string& path, const Progress& progress = {});

 private:
  using Files = std::vector<std::pair<std::string, FileStamp>>;

  FileStamp document_;
  std::map<std::string, Files> folders_;
};
