#include <QMenu>

#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/palette_commands.h"
#include "mainwindow/palette/palette_links.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/literal_text.h"

namespace {

constexpr int firstOutputColor = 10100;

constexpr std::pair<OutputColor, Text> outputs[] = {{OutputColor::rgb, Text::outputRgb},
                                                    {OutputColor::profile, Text::outputByProfile},
                                                    {OutputColor::lab, Text::outputLab},
                                                    {OutputColor::cmyk, Text::outputCmyk}};

void addOutputCommand(MainWorkbench& workbench, OutputColor output) {
  const auto choose = [&workbench, output](const CommandCall&) {
    workbench.editPreferences(
        [=](PreferencesRecord& preferences) { preferences.CMS_Internal_to_Output = output; });
  };
  const auto state = [&workbench, output] {
    const PreferencesRecord& preferences = workbench.preferences();
    const bool hostTakesIt = output == OutputColor::rgb || !workbench.session().host().isHostPPUB();
    const bool lacksProfile = output == OutputColor::profile && preferences.CMS_Profile_Printer.empty();
    return CommandState{.isEnabled = hostTakesIt && !lacksProfile,
                        .isPressed = preferences.CMS_Internal_to_Output == output};
  };
  workbench.commands().add(firstOutputColor + int(output),
                           {.run = choose, .needs = Needs::nothing, .state = state});
}

/// The folder tells a picture from others of the same name.
std::string labelOf(const std::string& path, const std::vector<RecentImage>& pictures) {
  std::string name = imageDisplayName(path);
  const bool isAmbiguous = std::ranges::count(pictures, name, [](const RecentImage& picture) {
                             return imageDisplayName(picture.path);
                           }) > 1;
  return isAmbiguous ? name + " – " + imageDisplayName(getFolderOfPath(path)) : name;
}

/// The list may change while the menu is open, so each entry knows its picture.
void listRecentPictures(MainWorkbench& workbench, QMenu& menu) {
  const std::vector<RecentImage> pictures = workbench.session().recentImages();
  for (const RecentImage& picture : pictures) {
    QAction* entry = menu.addAction(literalText(labelOf(picture.path, pictures)));
    entry->setCheckable(picture.path == workbench.picture().path);
    entry->setChecked(entry->isCheckable());
    const auto open = [&workbench, path = picture.path] {
      if (!workbench.isOpen(path)) workbench.openPicture(path);
    };
    QObject::connect(entry, &QAction::triggered, &workbench, open, Qt::QueuedConnection);
  }
}

}  // namespace

void addPaletteMenus(MainWorkbench& workbench, const PaletteLinks& links) {
  CommandRegistry& commands = workbench.commands();
  const auto listPictures = [&](QMenu& menu) {
    if (!links.isEditingJob()) listRecentPictures(workbench, menu);
  };
  for (const int owner : {int(command::openOrPreview), int(command::scan), command::previewMenu}) {
    commands.addMenuEntries(owner, listPictures);
  }

  for (const auto& [output, text] : outputs) addOutputCommand(workbench, output);
  commands.addMenuEntries(command::scan, [&commands](QMenu& menu) {
    for (const auto& [output, text] : outputs) {
      commands.appendEntry(menu, firstOutputColor + int(output), stringText(text));
    }
  });
}
