#include <QMenu>

#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/palette_commands.h"
#include "mainwindow/palette/palette_links.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "session/session.h"

namespace {

constexpr int firstRecentPicture = 10000, firstOutputColor = 10100;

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

void addRecentPictureCommand(MainWorkbench& workbench, const PaletteLinks& links, std::size_t index) {
  const auto pathOf = [&workbench, index] {
    const std::vector<RecentImage> pictures = workbench.session().recentImages();
    return index < pictures.size() ? pictures[index].path : std::string();
  };
  const auto open = [&workbench, pathOf](const CommandCall&) {
    if (!workbench.isOpen(pathOf())) workbench.openPicture(pathOf());
  };
  const auto state = [&workbench, &links, pathOf] {
    const std::string path = pathOf();
    return CommandState{.isVisible = !path.empty() && !links.isEditingJob(),
                        .isPressed = path == workbench.picture().path};
  };
  workbench.commands().add(firstRecentPicture + int(index),
                           {.run = open, .needs = Needs::nothing, .state = state});
}

}  // namespace

void addPaletteMenus(MainWorkbench& workbench, const PaletteLinks& links) {
  CommandRegistry& commands = workbench.commands();
  for (std::size_t index = 0; index < mostRecentImages; ++index)
    addRecentPictureCommand(workbench, links, index);
  const auto listPictures = [&](QMenu& menu) {
    const std::vector<RecentImage> pictures = workbench.session().recentImages();
    for (int id = firstRecentPicture; const RecentImage& picture : pictures)
      commands.appendEntry(menu, id++, labelOf(picture.path, pictures));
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
