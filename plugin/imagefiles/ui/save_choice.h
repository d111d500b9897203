#pragma once

#include <string>
#include <vector>

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/output_names.h"
#include "imagefiles/output/save_type.h"

/// What a save dialog shows at first, and what the user has made of it.
struct SaveChoice {
  std::vector<EblSaveType> types;  ///< to choose from; never empty
  EblSaveType type = EblSaveType::tiff;
  std::string folder;
  std::string name;  ///< without the extension; in a batch a name template
  NamingSettings naming;
  WriterOptions options;

  std::string path() const { return folder + name + extensionOfSaveType(type); }
};
