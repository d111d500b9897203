#include <QApplication>
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <span>
#include <string_view>

#include "launcher/launcher_texts.h"
#include "launcher/ui/launcher_dialog.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/picture_request.h"
#include "widgets/look/look.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/place_dialog.h"

/// Qt gives up with a fatal message when it reaches no display, and advises to install the program again.
static void sayThatDisplayIsMissing(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type != QtFatalMsg) return;
  std::cerr << launcherText(LauncherText::noDisplay) << std::endl;
  std::_Exit(EXIT_FAILURE);
}

/// It stands for the keys B and L, which a program can't see under Wayland before it has a window.
static constexpr char serviceOption[] = "--service";

/// Gives the picture of the command line, which is empty when there is none. Its name may be no UTF-8, so it
/// never becomes a text.
static std::string wantedPicture(std::span<char*> arguments) {
  for (const std::string_view argument : arguments.subspan(1)) {
    std::error_code error;
    if (argument != serviceOption) return std::filesystem::absolute(argument, error).lexically_normal();
  }
  return {};
}

/// The exit code, when the program is running already.
static std::optional<int> sendToRunningProgram(const std::string& picture) {
  const RequestAnswer answer = sendPictureRequest({picture});
  if (answer == RequestAnswer::nobodyListens) return std::nullopt;
  if (answer == RequestAnswer::taken) return EXIT_SUCCESS;
  std::cerr << launcherText(LauncherText::pictureRefused) << ' ' << picture << std::endl;
  showAlertDialog(nullptr, AlertIcon::information, launcherText(LauncherText::pictureRefused), picture);
  return EXIT_FAILURE;
}

static int runLauncher(LauncherStore& store, const std::string& picture) {
  LauncherDialog dialog(store, getModuleFolder());
  if (QApplication::arguments().contains(serviceOption)) dialog.askForServiceDialog();
  return dialog.run(picture);
}

int main(int argc, char** argv) {
  const auto asksForUsage = [](std::string_view argument) {
    return argument == "--help" || argument == "-h";
  };
  if (std::any_of(argv + 1, argv + argc, asksForUsage)) {
    std::cout << launcherText(LauncherText::usage) << std::endl;
    return EXIT_SUCCESS;
  }
  qInstallMessageHandler(sayThatDisplayIsMissing);
  QApplication application(argc, argv);
  qInstallMessageHandler(nullptr);
  QApplication::setDesktopFileName("brightlane");
  applyLook(application);
  const std::string picture = wantedPicture({argv, std::size_t(argc)});
  if (const auto exitCode = picture.empty() ? std::nullopt : sendToRunningProgram(picture)) return *exitCode;

  LauncherStore store(joinPath(getAppDataFolder(), "BL Launcher.prf"));
  std::ranges::copy(store.positions, dialogPositions().begin());
  const int exitCode = runLauncher(store, picture);
  std::copy_n(dialogPositions().begin(), store.positions.size(), store.positions.begin());
  store.savePrefsAndPositions();
  return exitCode;
}
