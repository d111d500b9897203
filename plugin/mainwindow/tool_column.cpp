#include "mainwindow/tool_column.h"

#include <QLayout>

#include "mainwindow/command_button.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int toolColumnTips = 110;
/// Second buttons of a command.
enum ToolItem { rotateLeft = 1460, mirrorTopBottom, darkestPoint, firstSeparator = 1470 };

struct Tool {
  int command;
  const char* art;
  int item = command;
  std::optional<CommandCall> fixed = {};
};

const CommandCall upperHalf{.spot = {0.5, 0}}, lowerHalf{.spot = {0.5, 1}};

const std::vector<std::vector<Tool>> toolGroups = {
    {{command::rotate, "rotate-right"},
     {command::rotate, "rotate-left", rotateLeft, CommandCall{Qt::ShiftModifier}},
     {command::mirror, "mirror-left-right", command::mirror, upperHalf},
     {command::mirror, "mirror-top-bottom", mirrorTopBottom, lowerHalf}},
    {{command::findFrames, "find-frames"},
     {command::frameNumbers, "frame-numbers"},
     {command::deleteFrame, "delete-frame"},
     {command::extremePoints, "brightest-point", command::extremePoints, upperHalf},
     {command::extremePoints, "darkest-point", darkestPoint, lowerHalf}},
    {{command::adaptiveContrast, "adaptive-contrast"},
     {command::redEyes, "red-eye"},
     {command::cloning, "clone-stamp"},
     {command::scannerDustRemoval, "dust-removal-scanner"},
     {command::dustRemoval, "dust-removal"},
     {command::dustRemovalDialog, "dust-removal-settings"}},
    {{command::scannerCalibration, "scanner-calibration"},
     {command::grainReduction, "grain-reduction"},
     {command::lampBrightness, "lamp"},
     {command::focus, "focus"},
     {command::eject, "eject"},
     {command::sixColors, "six-colours"},
     {command::multiSampling, "multi-sampling"},
     {command::multiExposure, "multi-exposure"},
     {command::stripOffset, "strip-offset"},
     {command::sourceOption, "source-option"},
     {command::filmFormat, "film-format"}},
    {{command::it8Calibration, "it8-target"}, {command::printerProfiling, "printer-profile"}},
    {{command::lightTable, "light-table"},
     {command::fullScreenPreview, "full-screen"},
     {command::iptc, "caption"},
     {command::print, "print"},
     {command::jobManager, "job-manager"},
     {command::hotFolder, "hot-folder"}},
    {{command::assistant, "assistant"},
     {command::quickStart, "quick-start"},
     {command::introduction, "film"},
     {command::about, "about"}},
};

}  // namespace

ToolColumn::ToolColumn(MainWorkbench* workbench) : CblDialog(nullptr, {}), workbench_(*workbench) {
  CommandRegistry& commands = workbench_.commands();
  Nodes tools;
  for (int place = 0; const std::vector<Tool>& group : toolGroups) {
    tools.push_back(separator());
    tools.back().id = firstSeparator + place++;
    for (const Tool& tool : group) {
      tools.push_back(control<CommandButton>(tool.item, &commands, tool.command, tool.art, tool.fixed));
    }
  }
  setContent(toolColumn(tools));
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
  registerDialogToolTips(*this, toolColumnTips, [&commands](int id) -> std::optional<Hint> {
    if (std::string hint = commands.state(id).hint; !hint.empty()) return Hint{std::move(hint)};
    return {};
  });
  connect(&commands, &CommandRegistry::statesChanged, this, &ToolColumn::showSeparators);
  connect(&commands, &CommandRegistry::statesChanged, this, [this] { showChangedHint(*this); });

  PreviewFeed* feed = &workbench_.feed();
  for (const auto& [id, view] : {std::pair<int, QuickView>(command::extremePoints, QuickView::brightest),
                                 {darkestPoint, QuickView::darkest}}) {
    const auto* button = item<QAbstractButton>(*this, id);
    connect(button, &QAbstractButton::pressed, feed, [feed, held = view] { feed->showQuickView(held); });
    connect(button, &QAbstractButton::released, feed, [feed] { feed->showQuickView(QuickView::none); });
  }
}

/// A line stands between two groups that have buttons.
void ToolColumn::showSeparators() {
  bool hasEarlier = false;
  for (int place = 0; const std::vector<Tool>& group : toolGroups) {
    const bool hasButtons = std::ranges::any_of(
        group, [this](const Tool& tool) { return workbench_.commands().state(tool.command).isVisible; });
    findItem(firstSeparator + place++)->setVisible(hasButtons && hasEarlier);
    hasEarlier |= hasButtons;
  }
}
