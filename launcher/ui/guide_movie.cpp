#include "launcher/ui/guide_movie.h"

#include <QDesktopServices>
#include <QUrl>

#include "launcher/launcher_texts.h"
#include "platform/configuration.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "widgets/standard/alerts.h"

constexpr int movieName = 4000;

static std::string findMoviePlayerFolder(const std::string& installationFolder) {
  const std::string chosen = configurationValue("Movie", "path");
  return chosen.empty() ? joinPath(installationFolder, "Tervane/QTMovie") : chosen;
}

bool hasGuideMovie(const std::string& installationFolder) {
  return fileExists(joinPath(findMoviePlayerFolder(installationFolder), launcherText(movieName)));
}

void startGuideMovie(QWidget* owner, const std::string& installationFolder) {
  const std::string name = launcherText(movieName);
  const auto tell = [&](int textId) {
    showAlertDialog(owner, AlertIcon::stop, launcherText(3000), fillText(launcherText(textId), {name}));
  };
  const std::string movie = joinPath(findMoviePlayerFolder(installationFolder), name);
  if (!fileExists(movie)) return tell(4001);
  if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(movie)))) tell(4002);
}
