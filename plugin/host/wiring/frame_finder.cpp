#include "host/wiring/frame_finder.h"

#include "autodetect/finder/found_frames.h"
#include "mainwindow/main_workbench.h"
#include "pipeline/preview/frame_automatic.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "settings/frames/frame_list.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/popup.h"

namespace {

using Search = std::function<std::vector<Quad>(const SearchedPreview& preview)>;

/// Replaces the frames; false when the search has come to an end without a picture.
bool searchAndPlace(MainWorkbench& workbench, const Search& search, int insetPercent, bool mayTurn) {
  const PreviewPictures pictures = workbench.preview();
  if (pictures.isEmpty()) return true;
  std::vector<Quad> quads;
  const Outcome outcome = attempt([&] {
    const StatusMessage message(workbench.window(), stringText(Text::searchingFrames));
    quads = search(searchedPreviewOf(workbench.session().orderFor(workbench.frame()), pictures));
  });
  if (!outcome.isDone()) {
    showError(outcome.reason, workbench.window());
    return true;
  }
  FrameList found = framesOnQuads(workbench.frames(), quads, {pictures.geometry, insetPercent, mayTurn},
                                  workbench.furtherFrame());
  // One that reaches over the edge would be moved when the picture is opened again, and a negative measured
  // anew.
  validateFrames(found, workbench.session().frameRules());
  if (workbench.mayLoseStrokes(found)) workbench.replaceFrames(std::move(found));
  return !quads.empty();
}

bool findFrames(MainWorkbench& workbench, const FrameTemplate& layout) {
  return searchAndPlace(
      workbench, [&](const SearchedPreview& preview) { return runFrameSearch(preview, layout); },
      workbench.preferences().Internal_findFrameInset, layout.holderSlots.empty());
}

void runFrameFinder(MainWorkbench& workbench, QPoint place) {
  const PreviewGeometry geometry = workbench.preview().geometry;
  const ImageInfoRecord& info = workbench.session().image().info;
  std::vector<FrameTemplate> layouts;
  MenuEntries entries;
  const auto addGroup = [&](const std::vector<FrameTemplate>& group) {
    for (const FrameTemplate& layout : group) {
      layouts.push_back(layout);
      entries.push_back({int(layouts.size()), stringText(layout.name)});
    }
    if (!group.empty()) entries.emplace_back();
  };
  const auto [width, height] = scannedSize(geometry, info);
  addGroup(formatTemplates(width, height));
  if (!geometry.isZoomed) addGroup(holderTemplates(info.scan.makerId, info.scan.modelNumber));
  const int copyEntry = int(layouts.size()) + 1;
  entries.push_back({.id = copyEntry,
                     .text = stringText(Text::copySettingsToAllFrames),
                     .enabled = workbench.frames().size() > 1});

  const int chosen = choosePopupEntry(*workbench.window(), place, entries);
  if (chosen == copyEntry) {
    workbench.replaceFrames(copySettingsToAllFrames(workbench.frames()));
  } else if (chosen != 0 && !findFrames(workbench, layouts.at(chosen - 1))) {
    showAlertDialog(workbench.window(), AlertIcon::information, stringText(Text::noFrameFound));
  }
}

}  // namespace

void wireFrameFinder(MainWorkbench& workbench) {
  workbench.commands().add(
      command::findFrames,
      {.run = [&](const CommandCall& call) { runFrameFinder(workbench, call.menuPlace); },
       .state = [] { return CommandState{.opensMenu = true}; }});
}

void findTargetFrame(MainWorkbench& workbench) {
  const auto search = [](const SearchedPreview& preview) {
    const auto target = findSingleFrame(preview);
    return target ? std::vector{*target} : std::vector<Quad>();
  };
  searchAndPlace(workbench, search, 0, true);
}
