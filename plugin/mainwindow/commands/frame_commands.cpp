#include <QMenu>
#include <QTimer>

#include "mainwindow/commands/own_commands.h"
#include "mainwindow/frames/frame_painting.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/preview/tool_stack.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "settings/frames/frame_order.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/popup.h"

namespace {

constexpr int orderCount = int(FrameOrder::reversed) + 1;
constexpr std::chrono::seconds numbersStay{2};

/// The picture begins again; its name and caption stay.
void resetPicture(MainWorkbench& workbench) {
  workbench.beginPictureAgain();
  workbench.setMeasuringPoints({});
  workbench.readPictureAnew();
}

void deleteFrame(MainWorkbench& workbench) {
  FrameList frames = workbench.frames();
  if (frames.size() > 1) {
    frames.pop_front();
    workbench.replaceFrames(std::move(frames));
  } else if (askYesNo(Text::warningCaption, Text::askResetEverything, workbench.window()) == Answer::yes) {
    resetPicture(workbench);
  }
}

void resetCurrentFrameToWholeImage(MainWorkbench& workbench) {
  workbench.editFrame([&](FrameSettings& frame) { frame.setUprightRect(workbench.pictureRect()); });
  emit workbench.frameGestureEnded();
}

/// Writes the frames' numbers onto the preview while their order is chosen, and a little longer.
class FrameNumbers : public QObject {
 public:
  explicit FrameNumbers(MainWorkbench& workbench) : QObject(&workbench), workbench_(workbench) {
    fading_.setSingleShot(true);
    fading_.callOnTimeout(this, [this] { show(false); });
    workbench.tools().addOverlay([this](QPainter& painter, double pixelsPerPoint) {
      if (isShown_)
        drawFrameNumbers(painter, numberedFrames(workbench_.frames(), orientation()),
                         workbench_.preview().geometry, pixelsPerPoint);
    });
  }

  void offerOrders(QPoint place) {
    MenuEntries entries;
    for (int order = 0; order < orderCount; ++order) {
      entries.push_back({order + 1, stringText(textAfter(Text::sortFramesByRows, order)), false,
                         workbench_.frames().size() > 1});
    }
    entries.insert(entries.end(), {{}, {orderCount + 1, stringText(Text::menuCancel)}});
    show(true);
    const int chosen = choosePopupEntry(*workbench_.window(), place, entries);
    if (chosen == 0 || chosen > orderCount) return show(false);
    workbench_.replaceFrames(sortFrames(workbench_.frames(), FrameOrder(chosen - 1), orientation()));
    fading_.start(numbersStay);
  }

 private:
  const PreviewOrientation& orientation() const { return workbench_.session().orientation(); }

  void show(bool isShown) {
    fading_.stop();
    isShown_ = isShown;
    workbench_.repaintTools();
  }

  MainWorkbench& workbench_;
  bool isShown_ = false;
  QTimer fading_;
};

}  // namespace

void addFrameCommands(MainWorkbench& workbench) {
  CommandRegistry& commands = workbench.commands();
  const auto canDelete = [&] {
    return CommandState{.isEnabled = workbench.frames().size() > 1 || !workbench.zoom().isZoomed()};
  };
  commands.add(command::deleteFrame,
               {.run = [&](const CommandCall&) { deleteFrame(workbench); }, .state = canDelete});
  commands.add(command::undo, {[&](const CommandCall&) { workbench.undo(); }});
  commands.add(command::frameWholePicture,
               {[&](const CommandCall&) { resetCurrentFrameToWholeImage(workbench); }});
  auto* numbers = new FrameNumbers(workbench);
  commands.add(command::frameNumbers,
               {.run = [numbers](const CommandCall& call) { numbers->offerOrders(call.menuPlace); },
                .state = [] { return CommandState{.opensMenu = true}; }});

  commands.addMenuEntries(command::previewMenu, [&commands](QMenu& menu) {
    commands.appendEntry(menu, command::frameWholePicture, stringText(Text::frameWholePicture));
    commands.appendEntry(menu, command::deleteFrame, stringText(Text::deleteFrame));
  });
}
