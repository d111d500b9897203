#include "qtdialogs/profiling/ui/profile_files.h"

#include "colormanagement/profiles/profile_list.h"
#include "platform/files/new_file.h"
#include "platform/files/paths.h"
#include "platform/files/write_error.h"
#include "widgets/standard/alerts.h"

std::optional<std::string> askAndSaveProfile(QWidget* owner, CblICCProfile profile, const std::string& title,
                                             const std::string& proposedName) {
  FileChoice choice{title, {profileFileFilter}, getColorDirectory(), unusedProfileFileName(proposedName)};
  while (const std::optional<std::string> path = showSaveFileDialog(owner, choice)) {
    profile.setDescription(splitPath(*path).name);
    NewFile file(*path);
    file.write(profile.serialize());
    if (file.commit()) return path;
    showAlertDialog(owner, AlertIcon::stop, "Das Profil \"" + *path + "\" wurde nicht gespeichert.",
                    describeWriteError(file.error()));
    choice.name = getFileNamePart(*path);
  }
  return std::nullopt;
}
