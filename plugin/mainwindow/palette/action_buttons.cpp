/*
 * Runs the four main buttons of the palette and keeps their text, state and symbol in step with
 * what a click would do. `commandOf` turns the options button into a reset button depending on the
 * held keys, and clicks, tips and labels all ask it, so they agree. `showButtons` redraws
 * everything; it runs when preferences, command states or held keys change, and once at
 * construction.
 */
#include "mainwindow/palette/action_buttons.h"

#include <QAbstractButton>

#include "colormanagement/separation/separation.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/preview_zoom.h"
#include "pipeline/run_order.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/windows/hints.h"

namespace {

/// Its text changes with the keys; its size must not.
Node steady(const Node& button) {
  // The ignored width keeps a longer text from widening its button and moving the others. With
  // focus by Tab only, a click leaves the focus where it was.
  return button.stretched().with([](QWidget& control) {
    control.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    control.setFocusPolicy(Qt::TabFocus);
  });
}

}  // namespace

// Alt swaps the two meanings of the button. Without zoom it says Open, and Preview with Alt; with
// zoom it says Zoom, and Open with Alt. So equal flags mean Open.
Text openButtonText(const MainWorkbench& workbench, const PaletteLinks& links, bool isAltHeld) {
  if (links.isEditingJob()) return Text::previewButton;
  const bool isZoomed = workbench.zoom().isZoomed();
  return isZoomed == isAltHeld ? Text::openButton : isZoomed ? Text::zoomButton : Text::previewButton;
}

Text quitButtonText(const MainWorkbench& workbench, const PaletteLinks& links) {
  return links.isEditingJob() || workbench.feed().keepsUserWaiting() ? Text::paletteCancelButton
                                                                     : Text::quitButton;
}

ActionButtons::ActionButtons(MainWorkbench* workbench, const PaletteLinks* links)
    : CblDialog(nullptr, {}), workbench_(*workbench), links_(*links) {
  setContent(table({row({steady(button(command::openOrPreview, {})), steady(button(command::options, {}))}),
                    row({steady(button(command::quit, {})), steady(defaultButton(command::scan, {}))})}));
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  // The tips are worked out when asked for, since zoom and keys change what a button does. An
  // empty result means that there is no special tip for the item.
  registerDialogToolTips(*this, paletteTips, [this](int id) -> std::optional<Hint> {
    if (id == command::openOrPreview && workbench_.zoom().isZoomed()) return Hint{stringText(Text::zoomTip)};
    if (commandOf(id) == command::resetCorrections) return Hint{stringText(Text::resetCorrections)};
    if (commandOf(id) == command::resetAll) return Hint{stringText(Text::resetFramesAndSettings)};
    return {};
  });

  const auto followPreferences = [this] {
    // The answer is kept because `showButtons` also runs with each key, while this value is
    // renewed only when the preferences change.
    isOutputCmyk_ = isOutputCmyk(workbench_.session().runSettings().colors);
    showButtons();
  };
  connect(workbench, &Workbench::preferencesChanged, this, followPreferences);
  connect(&workbench_.commands(), &CommandRegistry::statesChanged, this, &ActionButtons::showButtons);
  watchHeldKeys(*this, [this](Qt::Key, bool) { showButtons(); });
  followPreferences();
}

// Shift wins over Alt if both are held. Where no options command is registered, the button resets
// the corrections even without a key. Other ids pass through unchanged.
int ActionButtons::commandOf(int id) const {
  if (id != command::options) return id;
  if (isShiftHeld()) return command::resetAll;
  return isAltHeld() || !workbench_.commands().has(id) ? command::resetCorrections : id;
}

void ActionButtons::onCommand(int id) {
  workbench_.commands().run(commandOf(id), {heldModifiers()});
}

bool ActionButtons::onContextMenu(int id, QPoint place) {
  return workbench_.commands().showMenu(id, this, place);
}

/// What "Scan" will deliver.
std::string ActionButtons::outputSymbol() const {
  const FrameSettings& frame = workbench_.frame();
  const PreferencesRecord& preferences = workbench_.preferences();
  // The order decides: a job entry comes before batch output, and both before the kind of frame. A
  // grey frame therefore never reaches the CMYK test, and an unprocessed colour frame shows RGB
  // even if CMYK is set.
  if (links_.isEditingJob()) return "disk";
  if (preferences.SaveFile_Batch) return "output-batch";
  if (!isColorFrame(frame)) return isLineArt(frame) ? "output-line-art" : "output-grey";
  if (isUnprocessed(frame)) return "output-rgb";
  if (isOutputCmyk_) return "output-cmyk";
  return preferences.CMS_Internal_to_Output == OutputColor::lab ? "output-lab" : "output-rgb";
}

void ActionButtons::showButtons() {
  const auto showButton = [this](int id, Text text) {
    setDlgItemText(*this, id, stringText(text));
    // The state is that of the command meant now, so holding a key can enable or disable the
    // options button.
    enableDlgItem(*this, id, workbench_.commands().state(commandOf(id)).isEnabled);
  };
  showButton(command::openOrPreview, openButtonText(workbench_, links_, isAltHeld()));
  const int second = commandOf(command::options);
  showButton(command::options, second == command::options    ? Text::optionsButton
                               : second == command::resetAll ? Text::resetAll
                                                             : Text::resetButton);
  showButton(command::quit, quitButtonText(workbench_, links_));
  showButton(command::scan, links_.isEditingJob() ? Text::saveButton : Text::processButton);
  // `exchange` stores the new symbol and returns the old one, so the bitmap is set only when it
  // differs.
  if (const std::string symbol = outputSymbol(); std::exchange(shownSymbol_, symbol) != symbol) {
    setItemBitmap(*this, command::scan, symbol);
  }
}
