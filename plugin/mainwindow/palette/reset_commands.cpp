#include <QMenu>

#include "autodetect/image_automatic.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/palette_commands.h"
#include "mainwindow/preview/preview_feed.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "settings/frames/frame_reset.h"

namespace {

/// One new frame is left, with the name and caption of the current one. Undo brings all others back.
void resetAll(MainWorkbench& workbench) {
  workbench.beginPictureAgain();
  workbench.feed().editView([](PreviewView& view) {
    view.channels = PreviewView().channels;
    view.outputChannels = PreviewView().outputChannels;
  });
}

}  // namespace

void addResetCommands(MainWorkbench& workbench) {
  CommandRegistry& commands = workbench.commands();
  const auto add = [&](int id, std::function<void()> reset) {
    commands.add(id, {[&workbench, reset](const CommandCall&) { reset(); }});
  };
  add(command::resetCorrections, [&] {
    workbench.editFrame([&](FrameSettings& frame) { resetFrameSettings(frame, workbench.preferences()); });
  });
  add(command::resetHighlightShadow, [&] {
    const PreferencesRecord& preferences = workbench.preferences();
    workbench.editFrame([&](FrameSettings& frame) {
      resetHighlightShadow(frame, preferences.Internal_Target, preferences.Internal_Range);
    });
  });
  add(command::resetAll, [&] { resetAll(workbench); });

  commands.addMenuEntries(command::options, [&commands](QMenu& menu) {
    commands.appendEntry(menu, command::resetCorrections, stringText(Text::resetCorrections));
    commands.appendEntry(menu, command::resetAll, stringText(Text::resetFramesAndSettings));
  });
}
