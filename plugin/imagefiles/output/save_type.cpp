#include "imagefiles/output/save_type.h"

#include "imagefiles/image_files.h"
#include "platform/files/paths.h"

namespace {

struct TypeExtension {
  EblSaveType type;
  std::string_view extension;
};

/// The first of each type is the one that is written.
constexpr TypeExtension typeExtensions[] = {
    {EblSaveType::tiff, "tif"},     {EblSaveType::tiff, "tiff"},    {EblSaveType::tiff, "_dt"},
    {EblSaveType::tiff, "dt"},      {EblSaveType::epsf, "eps"},     {EblSaveType::dcs, "eps"},
    {EblSaveType::jpeg, "jpg"},     {EblSaveType::jpeg, "jpeg"},    {EblSaveType::jpeg, "jpe"},
    {EblSaveType::jpeg2000, "jpf"}, {EblSaveType::jpeg2000, "jp2"}, {EblSaveType::jpeg2000, "jpx"},
    {EblSaveType::pdf, "pdf"}};

}  // namespace

std::string extensionOfSaveType(EblSaveType type) {
  for (const TypeExtension& entry : typeExtensions) {
    if (entry.type == type) return "." + std::string(entry.extension);
  }
  return {};
}

std::optional<EblSaveType> imageTypeOfExtension(std::string_view extension) {
  const std::string someFile = "picture" + std::string(extension);
  for (const TypeExtension& entry : typeExtensions) {
    if (hasExtension(someFile, entry.extension)) return entry.type;
  }
  return std::nullopt;
}

std::string withoutImageExtension(std::string_view name) {
  const PathParts parts = splitPath(name);
  const bool isRead = !parts.extension.empty() && isSupportedImageFile(std::string(name));
  return isRead || imageTypeOfExtension(parts.extension) ? parts.folder + parts.name : std::string(name);
}
