/*
 * Opens web pages and documents with the desktop's programs and starts the movie player as a
 * process of its own. The page functions build their address from the caller and pass it to
 * `openOnDesktop`, which reports a failure to the user.
 */
#include "netservices/ui/web_pages.h"

#include <QDesktopServices>
#include <QProcess>

#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "widgets/standard/alerts.h"

void openOnDesktop(QWidget* owner, const QUrl& address) {
  if (QDesktopServices::openUrl(address)) return;
  showAlertDialog(owner, AlertIcon::warning, "Diese Adresse konnte nicht geöffnet werden:",
                  address.toString(QUrl::PreferLocalFile).toStdString());
}

void openUpgradePage(QWidget* owner, const ServiceCaller& caller) {
  openOnDesktop(owner, checkOnlinePage(caller, "GetUpgrade"));
}

void openToolsPage(QWidget* owner, const ServiceCaller& caller) {
  openOnDesktop(owner, checkOnlinePage(caller, "GetTools"));
}

void startMoviePlayer(int language, const std::string& movie) {
  const std::string player = joinPath(getModuleFolder(), "QTPlayerBL");
  if (player.empty()) return;
  // The arguments go to the player as a list and not through a shell, so a movie path with blanks
  // stays one argument.
  QProcess::startDetached(QString::fromStdString(player),
                          {QString::fromStdString(movie), QString::number(language)});
}
