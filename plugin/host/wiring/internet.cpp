#include "host/wiring/internet.h"

#include <dlfcn.h>

#include <QObject>

#include "host/acquisition.h"
#include "interfaces/netporter_request.h"
#include "mainwindow/main_workbench.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/internet_server.h"
#include "platform/record_text.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "session/stored_preferences.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/program_windows.h"

namespace {

/// The record says that the user has switched the welcome dialog off.
constexpr RecordType welcomeType = "Welc";
constexpr std::int32_t welcomeId = 128;

/// The library is taken from the plug-in's own folder and from nowhere else. It stays loaded.
void* loadServicesLibrary() {
  const std::string path = joinPath(getModuleFolder(), "Netporter.so");
  return path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
}

NetporterDispatchExport* findDispatch(void* library) {
  return library ? reinterpret_cast<NetporterDispatchExport*>(dlsym(library, "Netporter_Dispatch")) : nullptr;
}

std::string getStoreEditionText() {
  const std::string name = getFileNamePart(appStorePath());
  const std::size_t opening = name.rfind('(');
  return opening == std::string::npos ? "" : name.substr(opening + 1, name.find(')', opening) - opening - 1);
}

NetporterRequest fillNetporterRequest(NetporterCommand service) {
  NetporterRequest request{.command = service};
  textToField(getStoreEditionText(), request.editionTag);
  textToField(getPluginFileVersion(), request.version);
  textToField("KST Studio", request.editionName);
  textToField("Brightlane KST Studio", request.productTitle);
  return request;
}

bool runServiceSilently(NetporterRequest& request) {
  NetporterDispatchExport* dispatch = findDispatch(loadServicesLibrary());
  return dispatch && dispatch(&request) == NetporterResult::done;
}

void showWebError(const std::string& text) {
  showAlertDialog(getOwnerWindow(), AlertIcon::stop, stringText(Text::webError), text);
}

void showServiceResult(NetporterResult result) {
  if (result == NetporterResult::done) return;
  showWebError(result == NetporterResult::failed
                   ? stringText(Text::generalError)
                   : stringText(Text::unknownError) + std::to_string(int(result)));
}

void runServiceAndReport(NetporterCommand service) {
  void* library = loadServicesLibrary();
  NetporterDispatchExport* dispatch = findDispatch(library);
  if (!dispatch)
    return showWebError(stringText(library ? Text::netLibraryWrongVersion : Text::netLibraryMissing));
  NetporterRequest request = fillNetporterRequest(service);
  showServiceResult(dispatch(&request));
}

void openWebUpdate() {
  runServiceAndReport(NetporterCommand::update);
  runServiceAndReport(NetporterCommand::upgradePage);
}

bool downloadIt8Reference(const std::string& fileName, const std::string& folder) {
  NetporterRequest request = fillNetporterRequest(NetporterCommand::referenceFile);
  return wholeTextToField(fileName, request.referenceName) &&
         wholeTextToField(folder, request.folderOrMovie) && runServiceSilently(request);
}

/// With `isForced` the dialog comes also when it is switched off.
void checkWelcomeShown(TaggedRecordFile& appStore, bool isForced) {
  const bool isSwitchedOff = appStore.getRecordSize(welcomeType, welcomeId).has_value();
  if (isSwitchedOff && !isForced) return;
  NetporterRequest request = fillNetporterRequest(NetporterCommand::welcome);
  request.showsWelcomeAtStart = !isSwitchedOff;
  if (!runServiceSilently(request)) return;
  if (request.showsWelcomeAtStart) {
    appStore.deleteRecord(welcomeType, welcomeId);
  } else {
    appStore.writeRecord(welcomeType, welcomeId, std::uint8_t{0}, "");
  }
}

void greet(MainWorkbench& workbench) {
  showProductInfoIfDue(getOwnerWindow(), workbench.appStore(), internetCommands());
  checkWelcomeShown(workbench.appStore(), false);
}

}  // namespace

InternetCommands internetCommands() {
  if (configuredServer().empty()) return {};
  return {.openWebUpdate = openWebUpdate,
          .openToolsPage = [] { runServiceAndReport(NetporterCommand::toolsPage); }};
}

ReferenceDownload referenceDownload() {
  const std::string server = configuredServer();
  return server.empty() ? ReferenceDownload() : ReferenceDownload{server, downloadIt8Reference};
}

std::function<void()> welcomeCommand(TaggedRecordFile& appStore) {
  if (configuredServer().empty()) return {};
  return [&appStore] { checkWelcomeShown(appStore, true); };
}

void wireInternet(MainWorkbench& workbench) {
  if (configuredServer().empty()) return;
  workbench.commands().add(
      command::about,
      {.run = [&](const CommandCall&) { showAbout(workbench.window(), true, internetCommands()); },
       .needs = Needs::nothing});
  if (!acquisition().isPrepared || workbench.session().host().isHotFolderHost()) return;
  QObject::connect(
      &workbench, &MainWorkbench::prescanFinished, &workbench, [&workbench] { greet(workbench); },
      Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}
