#include "imagefiles/output/save_type.h"

#include <algorithm>
#include <array>
#include <ranges>

#include "imagefiles/image_files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"

namespace {

struct OfferedType {
  EblSaveType type;
  Text name;
  std::array<std::string_view, 4> extensions;  ///< The first one is written.
};

/// They stand in the order in which dialogs offer them.
constexpr OfferedType offeredTypes[] = {{EblSaveType::tiff, Text::tiffType, {"tif", "tiff", "_dt", "dt"}},
                                        {EblSaveType::jpeg, Text::jpegType, {"jpg", "jpeg", "jpe"}},
                                        {EblSaveType::pdf, Text::pdfType, {"pdf"}},
                                        {EblSaveType::jpeg2000, Text::jpeg2000Type, {"jpf", "jp2", "jpx"}},
                                        {EblSaveType::dcs, Text::dcsType, {"eps"}},
                                        {EblSaveType::epsf, Text::epsfType, {"eps"}}};

const OfferedType* findType(EblSaveType type) {
  const auto* const found = std::ranges::find(offeredTypes, type, &OfferedType::type);
  return found == std::end(offeredTypes) ? nullptr : found;
}

}  // namespace

std::vector<EblSaveType> offeredSaveTypes() {
  std::vector<EblSaveType> types;
  for (const OfferedType& offered : offeredTypes) types.push_back(offered.type);
  return types;
}

EblSaveType saveTypeOfNumber(std::int32_t stored) {
  return findType(EblSaveType(stored)) ? EblSaveType(stored) : EblSaveType::tiff;
}

std::string saveTypeName(EblSaveType type) {
  const OfferedType* offered = findType(type);
  return offered ? stringText(offered->name) : std::string();
}

std::string extensionOfSaveType(EblSaveType type) {
  const OfferedType* offered = findType(type);
  return offered ? "." + std::string(offered->extensions.front()) : std::string();
}

std::optional<EblSaveType> imageTypeOfExtension(std::string_view extension) {
  const std::string someFile = "picture" + std::string(extension);
  // ".eps" is an EPSF file, not one of plates.
  for (const OfferedType& offered : std::views::reverse(offeredTypes)) {
    for (const std::string_view own : offered.extensions)
      if (!own.empty() && hasExtension(someFile, own)) return offered.type;
  }
  return std::nullopt;
}

std::string withoutImageExtension(std::string_view name) {
  const PathParts parts = splitPath(name);
  const bool isRead = !parts.extension.empty() && isSupportedImageFile(std::string(name));
  return isRead || imageTypeOfExtension(parts.extension) ? parts.folder + parts.name : std::string(name);
}
