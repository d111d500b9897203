#include "mainwindow/palette/point_pipette_tool.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMenu>
#include <QMouseEvent>
#include <cmath>

#include "mainwindow/command_button.h"
#include "mainwindow/main_workbench.h"
#include "pipeline/steps/color_steps.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "tonal/point_pipettes.h"
#include "widgets/literal_text.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"
#include "workbench/preview_transform.h"

namespace {

struct Band {
  PointPipette pipette;
  double end;  ///< of the sum of both coordinates on the button
  int cursor;
  Text name, hint;
};
constexpr Band bands[] = {{PointPipette::white, 0.66, 122, Text::setWhitePoint, Text::whitePointHint},
                          {PointPipette::neutral, 1.2, 123, Text::setNeutralPoint, Text::neutralPointHint},
                          {PointPipette::black, 2, 121, Text::setBlackPoint, Text::blackPointHint}};

const Band& bandAt(QPointF spot) {
  const auto found =
      std::ranges::find_if(bands, [=](const Band& band) { return spot.x() + spot.y() <= band.end; });
  return found != std::end(bands) ? *found : bands[std::size(bands) - 1];
}

PipetteTargets targetsOf(const PreferencesRecord& preferences) {
  PipetteTargets targets{.black = preferences.Auto_Shadow, .white = preferences.Auto_Light};
  if (preferences.Auto_MidPip_Fixed_Use) targets.grey = preferences.Auto_MidPip_Fixed_Val;
  return targets;
}

class PointPipetteTool : public QObject, public PreviewTool {
 public:
  explicit PointPipetteTool(MainWorkbench& workbench) : QObject(&workbench), workbench_(workbench) {
    connect(&workbench.commands(), &CommandRegistry::toolStarting, this, &PointPipetteTool::end);
    connect(&workbench, &Workbench::pictureChanged, this, &PointPipetteTool::end);
    connect(&workbench, &MainWorkbench::closing, this, &PointPipetteTool::end);
    connect(&workbench, &Workbench::frameChanged, this, [this] {
      if (!workbench_.commands().state(command::highlightShadow).isEnabled) end();
    });
  }

  bool isActive() const { return bool(scope_); }

  void toggle(const CommandCall& call) {
    CommandRegistry& commands = workbench_.commands();
    if (isActive()) {
      end();
      const bool isDoubleClick = !sinceBegin_.hasExpired(QApplication::doubleClickInterval());
      if (isDoubleClick && band_->pipette == PointPipette::neutral) commands.run(command::midtoneDialog);
    } else if (call.hasAlt() && !call.modifiers.testFlag(Qt::ControlModifier)) {
      commands.run(command::resetHighlightShadow);
    } else {
      begin(bandAt(call.spot));
    }
  }

  void begin(const Band& band) {
    end();
    band_ = &band;
    sinceBegin_.start();
    scope_ = workbench_.useTool(*this);
    workbench_.shell().showHint(stringText(band.hint));
    workbench_.commands().refresh();
  }

  void end() {
    if (!isActive()) return;
    scope_ = {};
    workbench_.commands().refresh();
  }

 private:
  /// It acts here and not at the press, so that the user can still look for the place with the densitometer.
  void release(const PreviewPointer& pointer) override {
    if (pointer.button != Qt::LeftButton) return end();
    const auto color = workbench_.readColor(previewPixelAt(pointer.position));
    if (!color) return;
    if (!pointer.modifiers.testFlag(Qt::AltModifier)) end();
    const DoublePoint place = toImage(pointer.position, workbench_.preview().geometry);
    const DoubleRect picture = workbench_.pictureRect();
    apply({.pipette = band_->pipette,
           .color = {color->before.red, color->before.green, color->before.blue},
           .position = {place.x / picture.width, place.y / picture.height},
           .keepsColorCast = pointer.modifiers.testFlag(Qt::ShiftModifier)});
  }

  void apply(const PipetteMeasurement& measurement) {
    QWidget* window = workbench_.window();
    FrameSettings frame = workbench_.frame();
    const Text doubt =
        measurement.pipette == PointPipette::white ? Text::askDarkWhitePoint : Text::askLightBlackPoint;
    if (isImplausiblePoint(frame, measurement) &&
        askYesNo(Text::errorCaption, doubt, window) != Answer::yes) {
      return;
    }
    if (!applyPipetteMeasurement(frame, measurement, targetsOf(workbench_.preferences()),
                                 toneConditionsOf(workbench_.session().orderFor(frame)))) {
      showError(Text::neutralPointConflict, window);
      return;
    }
    workbench_.changeFrame(frame, Refresh::settled);
  }

  bool cancel() override {
    end();
    return true;
  }
  QCursor cursor(const PreviewPointer&) const override { return artworkCursor(band_->cursor); }

  MainWorkbench& workbench_;
  const Band* band_ = bands;
  QElapsedTimer sinceBegin_;
  ToolScope scope_;
};

/// The pointer shows which pipette a click would take.
class PointPipetteButton : public CommandButton {
 public:
  explicit PointPipetteButton(CommandRegistry* commands)
      : CommandButton(commands, command::highlightShadow, "point-pipettes") {
    setMouseTracking(true);
    setPartHints(*this, [this](QPoint place) { return Hint{stringText(bandUnder(place).hint)}; });
  }

 private:
  const Band& bandUnder(QPointF place) const { return bandAt({place.x() / width(), place.y() / height()}); }

  void mouseMoveEvent(QMouseEvent* event) override {
    const int wanted = isChecked() ? 0 : bandUnder(event->position()).cursor;
    if (std::exchange(cursor_, wanted) != wanted) setCursor(artworkCursor(wanted));
    CommandButton::mouseMoveEvent(event);
  }

  int cursor_ = 0;
};

}  // namespace

void addPointPipettes(MainWorkbench& workbench) {
  CommandRegistry& commands = workbench.commands();
  auto* tool = new PointPipetteTool(workbench);
  commands.add(command::highlightShadow,
               {.run = [tool](const CommandCall& call) { tool->toggle(call); },
                .needs = Needs::tonalFrame,
                .state = [tool] { return CommandState{.isPressed = tool->isActive()}; }});
  commands.addMenuEntries(command::highlightShadow, [tool, &commands](QMenu& menu) {
    for (const Band& band : bands) {
      menu.addAction(literalText(stringText(band.name)), tool, [tool, &band] { tool->begin(band); });
    }
    menu.addSeparator();
    commands.appendEntry(menu, command::resetHighlightShadow, stringText(Text::resetHighlightShadow));
  });
}

Node pointPipetteButton(CommandRegistry& commands) {
  return control<PointPipetteButton>(command::highlightShadow, &commands);
}
