#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "imagefiles/picture_print.h"

/// Finds marked pictures again that have got other names in their folders, and lists each folder only once.
class RenamedPictures {
 public:
  /// Where the picture is that was marked at this path. Marks without a print find nothing.
  std::optional<std::string> find(const std::string& formerPath, const PictureMark& mark);

 private:
  using Files = std::vector<std::pair<std::string, FileStamp>>;
  std::map<std::string, Files> folders_;
};
