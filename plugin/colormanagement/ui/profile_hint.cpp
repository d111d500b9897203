#include "colormanagement/ui/profile_hint.h"

#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/separation/separation_list.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"

std::string describeProfileFile(const std::string& path) {
  const std::string description = hasExtension(path, "ast") ? "" : CblIcmProfile(path).getDescription();
  return description.empty() ? splitPath(path).name : description;
}

std::string buildProfileHint(const ColorSettings& colors) {
  const OutputColor output = colors.outputColor;
  if (output != OutputColor::profile && output != OutputColor::cmyk) return {};
  const std::string path = output == OutputColor::profile
                               ? colors.outputProfile
                               : resolveSeparationPath(separationName(colors.separation));
  const auto kind = readProfileKind(CblIcmProfile(path));
  const char* space = kind && kind->space == ProfileSpace::rgb ? "RGB" : "CMYK";
  if (path.empty()) return fillText(Text::profileHint, {space, "???"});
  return fillText(Text::profileHint, {space, describeProfileFile(path)}) + "   " +
         fillText(Text::fileNameHint, {getFileNamePart(path)});
}
