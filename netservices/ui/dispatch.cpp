/*
 * Leads a request to the dialog, page, download or player that its command names, and turns what
 * happens into a result. `dispatchService` checks the size before anything else is read, and
 * catches the exceptions of `serve`, which go to the error log.
 */
#include "netservices/ui/dispatch.h"

#include <QApplication>
#include <exception>

#include "netservices/ui/download_dialog.h"
#include "netservices/ui/update_wizard.h"
#include "netservices/ui/web_pages.h"
#include "netservices/ui/welcome_dialog.h"
#include "platform/error_log.h"
#include "platform/internet_server.h"
#include "platform/record_text.h"

namespace {

/// The request names no window. The active one may have just been closed, like the about box.
QWidget* callersWindow() {
  // A hidden window gives way to its nearest visible parent; without one the dialogs have no
  // owner.
  QWidget* window = QApplication::activeWindow();
  while (window && !window->isVisible()) window = window->parentWidget();
  return window;
}

NetporterResult serve(NetporterRequest& request) {
  using enum NetporterCommand;
  const NetporterCommand command = request.command;
  // The player needs no server, so it comes before that check.
  if (command == movie) {
    startMoviePlayer(request.language, textFromField(request.folderOrMovie));
    return NetporterResult::done;
  }
  if (command == withdrawn) return NetporterResult::failed;
  // The commands between these two count as known. A new one there also needs a line below, or it
  // does nothing and still gives `done`.
  if (command < update || command > referenceFile) return NetporterResult::unknownCommand;

  const ServiceCaller caller(request, configuredServer());
  if (caller.server.empty()) return NetporterResult::failed;
  QWidget* owner = callersWindow();
  if (command == update) CblUpdateWizard(owner, caller).runModal();
  if (command == upgradePage) openUpgradePage(owner, caller);
  if (command == toolsPage) openToolsPage(owner, caller);
  // The box's state goes back to the caller in the request itself.
  if (command == welcome)
    request.showsWelcomeAtStart = runWelcomeDialog(owner, caller, request.showsWelcomeAtStart != 0);
  if (command == referenceFile && !downloadReferenceFile(owner, caller, textFromField(request.referenceName),
                                                         textFromField(request.folderOrMovie)))
    return NetporterResult::failed;
  return NetporterResult::done;
}

}  // namespace

NetporterResult dispatchService(NetporterRequest& request) {
  if (request.size != sizeof request) return NetporterResult::wrongSize;
  try {
    return serve(request);
  } catch (const std::exception& error) {
    writeErrorLog(error.what());
    return NetporterResult::failed;
  }
}
