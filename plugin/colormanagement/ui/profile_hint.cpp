#include "colormanagement/ui/profile_hint.h"

#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/separation/separation_list.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"

std::string describeProfileFile(const std::string& path) {
  const std::string description = hasExtension(path, "ast") ? "" : CblIcmProfile(path).getDescription();
  return description.empty() ? splitPath(path).name : description;
}

std::string buildProfileHint(const PreferencesRecord& preferences) {
  const OutputColor output = preferences.CMS_Internal_to_Output;
  if (output != OutputColor::profile && output != OutputColor::cmyk) return {};
  const std::string path = output == OutputColor::profile
                               ? preferences.CMS_Profile_Printer
                               : resolveSeparationPath(separationName(preferences));
  const auto kind = readProfileKind(CblIcmProfile(path));
  const char* colors = kind && kind->space == ProfileSpace::rgb ? "RGB" : "CMYK";
  if (path.empty()) return fillText(Text::profileHint, {colors, "???"});
  return fillText(Text::profileHint, {colors, describeProfileFile(path)}) + "   " +
         fillText(Text::fileNameHint, {getFileNamePart(path)});
}
