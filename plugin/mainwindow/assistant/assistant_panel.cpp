/*
 * Shows the assistant as a docked panel and carries out its steps on the workbench. Clicks and
 * Return go to assistant_, which calls back through its means: applies and perform act on the
 * workbench, startClock starts clock_, and changed redraws the panel through showState. While the
 * assistant waits for the frame, an application-wide event filter catches Return and a hint
 * override asks for the drawing. addAssistant puts the panel into a dock, decides whether it opens
 * at the start, and adds the commands that show, hide and dismiss it.
 */
#include "mainwindow/assistant/assistant_panel.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDockWidget>
#include <QKeyEvent>
#include <QPainter>

#include "mainwindow/assistant/assistant_steps.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/frame_page.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/preview_zoom.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/dialog_items.h"
#include "widgets/input/modal_scope.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/dock_tabs.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/main_window.h"

namespace {

enum Item { settings = 1293, helpText = 1295, startRun = 1320, stopRun = 1321 };
constexpr int tips = 1545, dismissCommand = 40020, panelWidth = 184;

/// The steps that are a command of the palette; 0 for others.
int commandOf(AssistantStep step) {
  switch (step) {
    case AssistantStep::zoom:
      return command::zoomToFrame;
    case AssistantStep::automatic:
      return command::imageAutomatic;
    case AssistantStep::histogram:
      return command::histogram;
    case AssistantStep::globalColor:
      return command::globalColor;
    case AssistantStep::selectiveColor:
      return command::selectiveColor;
    case AssistantStep::process:
      return command::scan;
    default:
      return 0;
  }
}

/// Takes the click for the button before it.
class StepName : public QAbstractButton {
 public:
  explicit StepName(const std::string& name) {
    setText(QString::fromStdString(name));
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
  }

 private:
  // QAbstractButton leaves the painting to its subclasses. The name is drawn as plain text, in the
  // font that showState makes bold for the current step.
  void paintEvent(QPaintEvent*) override { QPainter(this).drawText(rect(), Qt::AlignVCenter, text()); }
};

Node panelContent() {
  Nodes steps;
  for (const StepLook& look : stepLooks)
    steps.push_back(row({toolButton(look.button, look.art),
                         control<StepName>(look.checkBox, stringText(look.name)).stretched()}));
  // Three buttons of at least 40 need 120 and so leave room for the gaps in the panel's width of
  // 184.
  const auto narrow = [](QWidget& control) { control.setMinimumWidth(40); };
  return column(
      {column(steps),
       row({button(startRun, "Start"), button(stopRun, "Stop"), button(settings, "Option")}).with(narrow),
       separator(), paragraph(helpText), space()});
}

bool isReturn(const QEvent& event) {
  if (event.type() != QEvent::KeyPress) return false;
  const int key = static_cast<const QKeyEvent&>(event).key();
  return key == Qt::Key_Return || key == Qt::Key_Enter;
}

/// Alone the panel stays narrow; as a tab it takes the width of the others.
void fitWidthToTabs(QDockWidget& dock) {
  dock.widget()->setMaximumWidth(isDockBehindTab(dock) ? QWIDGETSIZE_MAX : panelWidth);
}

}  // namespace

// The constructor of assistant_ calls none of these means. That matters, because showState needs
// the items that setContent creates afterwards.
AssistantPanel::AssistantPanel(MainWorkbench& workbench, std::function<void()> editMidtones)
    : CblDialog(nullptr, {}),
      workbench_(workbench),
      editMidtones_(std::move(editMidtones)),
      assistant_(loadCadrovelPrefs(workbench.appStore()),
                 {.applies = [this](AssistantStep step) { return applies(step); },
                  .perform = [this](AssistantStep step) { perform(step); },
                  .startClock = [this] { clock_.start(CblCadrovel::pause); },
                  .changed = [this] { showState(); }}) {
  setContent(panelContent());
  setFixedWidth(panelWidth);
  registerDialogToolTips(*this, tips, [this](int id) -> std::optional<Hint> {
    for (const StepLook& look : stepLooks) {
      // The hint is looked up when it is asked for: the current step says that a click runs it,
      // the others give their help text.
      if (id == look.button || id == look.checkBox)
        return Hint{stringText(look.step == assistant_.step() ? Text::clickRunsStep : look.helpText)};
    }
    return {};
  });
  // One start gives one call of onTimer, and a new start replaces a pending one, as startClock
  // demands.
  clock_.setSingleShot(true);
  clock_.callOnTimeout(this, &AssistantPanel::onTimer);
  connect(&workbench.commands(), &CommandRegistry::statesChanged, this, &AssistantPanel::showState);
  // goToStep leaves the step alone during a run or while a step is in progress, so a prescan that
  // ends then doesn't move the assistant.
  connect(&workbench, &MainWorkbench::prescanFinished, this,
          [this] { assistant_.goToStep(AssistantStep::frame); });
  connect(&workbench, &MainWorkbench::closing, this,
          [this] { saveCadrovelPrefs(workbench_.appStore(), assistant_.preferences()); });
  showState();
}

AssistantPanel::~AssistantPanel() {
  // The hint override lives outside the panel and would outlast it. The event filter needs no such
  // care, since Qt drops a filter object that is destroyed.
  if (isAskingForFrame_) setHintOverride({});
}

bool AssistantPanel::applies(AssistantStep step) const {
  const FrameSettings& frame = workbench_.frame();
  if (step == AssistantStep::globalColor || step == AssistantStep::selectiveColor) {
    // A colour frame isn't enough for these two steps: their command must be enabled too, which
    // the last line tests.
    if (!isColorFrame(frame)) return false;
  }
  if (step == AssistantStep::gradation) return !isUnprocessed(frame);
  if (step == AssistantStep::sharpen) return !isUnprocessed(frame) && !isLineArt(frame);
  // Open, frame and output size have no command and are taken as applicable; zoom, automatic,
  // histogram and process depend on the state of theirs.
  return commandOf(step) == 0 || workbench_.commands().state(commandOf(step)).isEnabled;
}

void AssistantPanel::perform(AssistantStep step) {
  workbench_.beginStep();
  switch (step) {
    case AssistantStep::open:
      openPicture();
      break;
    case AssistantStep::frame:
      showAlert(Text::noteCaption, Text::drawFrameNotice, workbench_.window());
      workbench_.window()->activateWindow();
      break;
    case AssistantStep::gradation:
      editMidtones_();
      break;
    case AssistantStep::outputSize:
      runOutputSizeDialog(workbench_);
      break;
    case AssistantStep::sharpen:
      chooseFilterMode(workbench_, EblFilterMode::unsharpMask);
      break;
    default:
      // The cases above cover the steps without a command, so commandOf isn't 0 here.
      workbench_.commands().run(commandOf(step));
  }
}

/// A run doesn't go on with the former picture when the user backs out.
void AssistantPanel::openPicture() {
  if (workbench_.zoom().isZoomed()) workbench_.zoom().leaveZoomToFrame();
  bool isOpened = false;
  // The lambda refers to the local flag, so the connection has to be cut before this method
  // returns.
  const auto watching = connect(&workbench_, &Workbench::pictureChanged, [&] { isOpened = true; });
  workbench_.commands().run(command::openOrPreview);
  disconnect(watching);
  // This runs inside performStep, so the step is still finished afterwards: the assistant moves on
  // to the next enabled step, but finishStep starts no clock.
  if (!isOpened) assistant_.stop();
}

/// A run waits for the preview, and for a dialog that the user has opened meanwhile.
void AssistantPanel::onTimer() {
  const bool isBusy =
      workbench_.feed().isLoading() || workbench_.commands().isRunning() || !takesInput(*this);
  // A busy run looks again after another 3 seconds. Without a run nothing is postponed, and the
  // assistant ignores the call.
  if (isBusy && assistant_.isRunning()) return clock_.start(CblCadrovel::pause);
  assistant_.onTimer();
}

// Brings the items in line with the assistant and the commands. It is called at every change of
// either, so it must bear being repeated with nothing new.
void AssistantPanel::showState() {
  const CadrovelPreferences& preferences = assistant_.preferences();
  const bool isRunning = assistant_.isRunning(), asks = assistant_.isWaitingForFrame();
  for (const StepLook& look : stepLooks) {
    const bool isCurrent = look.step == assistant_.step();
    showRow(*this, look.button, preferences.isEnabled(look.step));
    setItemCheck(*this, look.button, isCurrent);
    for (const int id : {look.button, look.checkBox})
      enableDlgItem(*this, id, isCurrent || (!isRunning && applies(look.step)));
    QFont letters = font();
    letters.setBold(isCurrent);
    findItem(look.checkBox)->setFont(letters);
    if (isCurrent) setDlgItemText(*this, helpText, stringText(asks ? Text::drawFrameHint : look.helpText));
  }
  // The request to draw the frame appears even if the user has switched the help texts off.
  showDlgItem(*this, helpText, asks || (preferences.showsHelpTexts && !isRunning));
  enableDlgItem(*this, startRun, !isRunning);
  // A wait for the frame can also come from a single click without a run; Stop then ends the wait
  // and leaves the step at frame.
  enableDlgItem(*this, stopRun, isRunning || asks);
  enableDlgItem(*this, settings, !isRunning && !assistant_.isStepInProgress());

  // The hint and the filter are touched just when the waiting begins or ends, not at each redraw.
  if (std::exchange(isAskingForFrame_, asks) == asks) return;
  setHintOverride(asks ? std::optional(Hint{stringText(Text::drawFrameHint), true}) : std::nullopt);
  asks ? qApp->installEventFilter(this) : qApp->removeEventFilter(this);
}

void AssistantPanel::onCommand(int id) {
  for (const StepLook& look : stepLooks) {
    if (id == look.button || id == look.checkBox) assistant_.choose(look.step);
  }
  if (id == startRun) assistant_.start();
  if (id == stopRun) assistant_.stop();
  CadrovelPreferences preferences = assistant_.preferences();
  if (id == settings && runAssistantSettings(this, preferences)) {
    assistant_.setPreferences(preferences);
    // The choice is stored at once, while the current step and a dismissal are stored when the
    // workbench closes.
    saveCadrovelPrefs(workbench_.appStore(), preferences);
  }
}

void AssistantPanel::dismiss() {
  CadrovelPreferences preferences = assistant_.preferences();
  preferences.opensAtStart = 0;
  assistant_.setPreferences(preferences);
}

void AssistantPanel::keyPressEvent(QKeyEvent* event) {
  // Return acts like a click on the current step's button and so performs it.
  isReturn(*event) ? assistant_.choose(assistant_.step()) : CblDialog::keyPressEvent(event);
}

/// Minimising the window doesn't end a run; closing the panel does.
void AssistantPanel::hideEvent(QHideEvent* event) {
  if (!event->spontaneous()) assistant_.stop();
}

/// Return says that the frame is drawn, wherever the focus is.
bool AssistantPanel::eventFilter(QObject* watched, QEvent* event) {
  if (!assistant_.isWaitingForFrame()) return CblDialog::eventFilter(watched, event);
  // With a popup open, or while the panel takes no input, Return goes to its usual receiver and
  // the wait goes on.
  if (!isReturn(*event) || !takesInput(*this) || QApplication::activePopupWidget()) return false;
  assistant_.finishStep();
  // The key is used up here, so that the focused widget doesn't act on it as well.
  return true;
}

AssistantPanel& addAssistant(MainWorkbench& workbench, std::function<void()> editMidtones) {
  auto* panel = new AssistantPanel(workbench, std::move(editMidtones));
  auto& window = dynamic_cast<CblMainWindow&>(*workbench.window());
  QDockWidget* dock =
      window.addDock("assistant", stringText(Text::assistantTitle), panel, true, Qt::LeftDockWidgetArea);

  // The stored layout has the panel as it was left; whether it opens is the user's setting.
  const HostFacts& host = workbench.session().host();
  const bool opens = panel->assistant().preferences().opensAtStart && !host.isHotFolderHost() &&
                     !host.isDirectHost() && !workbench.preferences().Internal_IsInMARLDMode;
  dock->setVisible(opens);
  // Applied once more when the event loop runs, so that it also overrides a layout restored in the
  // meantime. With the dock as context, the call is dropped if the dock is destroyed first.
  QTimer::singleShot(0, dock, [=] { dock->setVisible(opens); });

  CommandRegistry& commands = workbench.commands();
  // isHidden tells whether the dock itself was hidden, so a minimised main window doesn't count as
  // a closed panel.
  commands.add(command::assistant, {.run = [=](const CommandCall&) { dock->setVisible(dock->isHidden()); },
                                    .needs = Needs::nothing,
                                    .state = [=] { return CommandState{.isPressed = !dock->isHidden()}; }});
  const auto dismiss = [=](const CommandCall&) {
    // For a panel that is already hidden the command leaves the user's setting for the next start
    // as it is.
    if (!dock->isHidden()) panel->dismiss();
    dock->hide();
  };
  commands.add(dismissCommand, {.run = dismiss, .needs = Needs::nothing});
  QObject::connect(dock, &QDockWidget::visibilityChanged, &commands, &CommandRegistry::refresh);
  QObject::connect(&commands, &CommandRegistry::statesChanged, dock, [dock] { fitWidthToTabs(*dock); });
  return *panel;
}
