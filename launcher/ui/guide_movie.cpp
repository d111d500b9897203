#include "launcher/ui/guide_movie.h"

#include <QDesktopServices>
#include <QUrl>

#include "launcher/launcher_texts.h"
#include "platform/configuration.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "widgets/standard/alerts.h"

static std::string findMoviePlayerFolder(const std::string& installationFolder) {
  const std::string chosen = configurationValue("Movie", "path");
  return chosen.empty() ? joinPath(installationFolder, "Tervane/QTMovie") : chosen;
}

bool hasGuideMovie(const std::string& installationFolder) {
  return fileExists(
      joinPath(findMoviePlayerFolder(installationFolder), launcherText(LauncherText::guideMovie)));
}

void startGuideMovie(QWidget* owner, const std::string& installationFolder) {
  const std::string name = launcherText(LauncherText::guideMovie);
  const auto tell = [&](LauncherText text) {
    showAlertDialog(owner, AlertIcon::stop, launcherText(LauncherText::errorCaption),
                    fillText(launcherText(text), {name}));
  };
  const std::string movie = joinPath(findMoviePlayerFolder(installationFolder), name);
  if (!fileExists(movie)) return tell(LauncherText::movieNotFound);
  if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(movie))))
    tell(LauncherText::noMoviePlayer);
}
