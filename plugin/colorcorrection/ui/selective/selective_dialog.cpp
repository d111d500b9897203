/*
 * Edits the colour layers of a frame and its automatic six-colour shift. Commands arrive in
 * onCommand(); what alters a layer goes through changeLayersOf(), and the watch on the edit calls
 * showLayers(), which brings tabs, grid and presets up to date. grid_ holds no data of its own: it
 * reads and writes the current layer through the two functions given to it. The automatic measures
 * the preview and stores its result in the frame, while its strength is a preference.
 */
#include "colorcorrection/ui/selective/selective_dialog.h"

#include <QTabBar>

#include "colorcorrection/color_layers.h"
#include "colorcorrection/ui/selective/sector_preset_lists.h"
#include "platform/record_text.h"
#include "platform/string_table.h"
#include "settings/frames/six_color_shift.h"
#include "settings/preferences.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"

namespace {

constexpr int selectiveHelp = 577, selectiveTips = 1581, selectivePosition = 8;
constexpr int strengthReach = 50;

// The order matters: the change may make another layer current, and it is that one which is
// switched on and then copied to the frame's own fields. Edits of the layers in this dialog must
// come through here, or the two would differ.
void changeLayersOf(FrameSettings& frame, const std::function<void(ColorLayerSet&)>& change) {
  change(frame.colorLayers);
  currentLayer(frame.colorLayers).enabled = 1;
  copyCurrentLayerToFrame(frame);
}

}  // namespace

SelectiveCorrectionDialog::SelectiveCorrectionDialog(Workbench& workbench, SelectiveView& view,
                                                     SelectiveLinks links)
    : CorrectionDialog(workbench, {.title = stringText(Text::selectiveCorrectionTitle) + " (SCC)",
                                   .position = selectivePosition}),
      links_(std::move(links)),
      grid_([this]() -> const SectorGrid& { return shownGrid_ = gridOfLayer(layer()); },
            [this](const SectorGrid& grid) {
              changeLayers([&](ColorLayerSet& layers) { setGridOfLayer(currentLayer(layers), grid); });
            }),
      page_(*this, workbench, grid_, view) {
  setContent(content());
  page_.start();
  registerDialogToolTips(*this, selectiveTips, [this](int id) { return page_.hintOf(id); });
  offerResetAll();
  keepRecords(workbench.deviceStore(), correctionMaskType);
  keepRecords(workbench.appStore(), correctionMaskType);
  // The strength is no part of the frame settings. The outer function notes the strength of the
  // moment, and the one it returns puts it back.
  keepWithFrame([this, &workbench] {
    return [this, strength = workbench.preferences().Internal_autoSatStrength] { setStrength(strength); };
  });
  // showLayers() uses presets_ and presetSectors_, so both are set before the watch below.
  presets_ = &PresetList::attach(*this, presetCombo, workbench, gridPresets(grid_));
  presetSectors_ = grid_->sectors;
  attachMasks();
  edit().watch(*this, [this](const FrameSettings&) { showLayers(); });
  // Comes after attachMasks(), which sets the masks_ handed over here.
  pipette_.emplace([this](Point position, Qt::KeyboardModifiers keys) { pickSector(position, keys); },
                   masks_);
  // The class declares picking_ after pipette_, so it is destroyed first, while the tool still
  // exists.
  picking_ = workbench.useTool(*pipette_);
}

Node SelectiveCorrectionDialog::content() {
  // No flag says that the automatic is on; a shift other than zero does. Clearing the shift in
  // resetAll() therefore clears the check box too.
  const auto isAutomatic = [](const FrameSettings& frame) {
    return frame.sixColorShift != std::array<std::int16_t, 6>();
  };
  const auto strength = [this](const FrameSettings&) {
    return int(workbench().preferences().Internal_autoSatStrength);
  };
  return column({layerRow(),
                 row({label("Typ:"), kindButton(sixSectors, "CM6", SelectiveKind::sixSectors),
                      kindButton(twelveSectors, "CM12", SelectiveKind::twelveSectors), space()}),
                 row({label("Parameter:"), combo(presetCombo).stretched()}), maskRow(), separator(),
                 page_.content().stretched(), separator(),
                 row({check(automaticCheck, "Automatik").showing(edit(), isAutomatic),
                      slider(strengthSlider, -strengthReach, strengthReach).showing(edit(), strength),
                      number(strengthNumber)}),
                 correctionButtons()});
}

Node SelectiveCorrectionDialog::layerRow() {
  const auto button = [this](int id, const char* art, bool (*isPossible)(const ColorLayerSet&)) {
    return toolButton(id, art).small().enabledWhen(
        edit(), [isPossible](const FrameSettings& frame) { return isPossible(frame.colorLayers); });
  };
  using Set = const ColorLayerSet&;
  // The current layer counts from 1, so with two layers and the second one current, it can be
  // moved back but not forward.
  return row(
      {tabBar(layerTabs, {"1"}).stretched(),
       button(addButton, "colour-layer-add", [](Set set) { return set.count < std::ssize(set.layers); }),
       button(deleteButton, "delete", [](Set set) { return set.count > 1; }),
       button(earlierButton, "back", [](Set set) { return set.current > 1; }),
       button(laterButton, "forward", [](Set set) { return set.current < set.count; }),
       helpButton(help, selectiveHelp)});
}

Node SelectiveCorrectionDialog::kindButton(int id, const std::string& text, SelectiveKind kind) {
  const int sectors = kind == SelectiveKind::sixSectors ? 6 : 12;
  return radio(id, text).bound(
      edit(), [=, this](const FrameSettings&) { return grid_->sectors == sectors; },
      [kind](FrameSettings& frame, bool) {
        // Only the current layer changes its kind; showLayers() then swaps the presets if the
        // number of sectors is another one.
        changeLayersOf(frame, [kind](ColorLayerSet& layers) { currentLayer(layers).kind = kind; });
      });
}

void SelectiveCorrectionDialog::attachMasks() {
  // A layer whose mask is gone would do nothing. Only the current one may lose its own.
  const auto usedNames = [this] {
    FrameList frames = workbench().frames();
    currentLayer(frames.front().colorLayers).maskName[0] = 0;
    std::vector<std::string> names = dustMaskNames(frames);
    std::ranges::copy(layerMaskNames(frames), std::back_inserter(names));
    return names;
  };
  masks_ = new MaskControls(*this, workbench(),
                            {.name = [this] { return textFromField(layer().maskName); },
                             .setName = [this](const std::string& name) { setMaskName(name); },
                             .noteUndo = [this] { noteUndo(); },
                             .usedNames = usedNames});
  forgetMissingMask();
}

void SelectiveCorrectionDialog::setMaskName(const std::string& name) {
  changeLayers([&](ColorLayerSet& layers) { textToField(name, currentLayer(layers).maskName); });
}

/// It may have been deleted while another picture was open. The list says that there is none, so the layer
/// acts everywhere.
void SelectiveCorrectionDialog::forgetMissingMask() {
  if (layer().maskName[0] != 0 && !masks_->currentMask()) setMaskName({});
}

const ColorLayer& SelectiveCorrectionDialog::layer() const {
  return currentLayer(frame().colorLayers);
}

void SelectiveCorrectionDialog::changeLayers(const std::function<void(ColorLayerSet&)>& change) {
  edit().change([&](FrameSettings& changed) { changeLayersOf(changed, change); });
}

void SelectiveCorrectionDialog::showLayers() {
  QTabBar& bar = *item<QTabBar>(*this, layerTabs);
  // Removing, adding or choosing a tab can emit currentChanged, which must not pass for a choice
  // by the user.
  const QSignalBlocker quiet(bar);
  const ColorLayerSet& layers = frame().colorLayers;
  while (bar.count() > std::max<int>(layers.count, 1)) bar.removeTab(bar.count() - 1);
  while (bar.count() < layers.count) bar.addTab(QString::number(bar.count() + 1));
  bar.setCurrentIndex(layers.current - 1);
  grid_.showAll();
  // Presets for six sectors do not fit twelve, nor the other way round. Other changes of the frame
  // leave the list alone.
  if (std::exchange(presetSectors_, grid_->sectors) != grid_->sectors)
    presets_->setPresets(gridPresets(grid_));
}

void SelectiveCorrectionDialog::onCommand(int id) {
  switch (id) {
    case layerTabs:
      changeLayers([tab = item<QTabBar>(*this, id)->currentIndex()](ColorLayerSet& layers) {
        layers.current = std::int16_t(tab + 1);
      });
      // The layer that is current now may name a mask that no longer exists; the same holds after
      // a deletion.
      return forgetMissingMask();
    case addButton:
      return changeLayers(addLayer);
    case deleteButton:
      changeLayers(deleteCurrentLayer);
      return forgetMissingMask();
    case earlierButton:
    case laterButton:
      return changeLayers(
          [id](ColorLayerSet& layers) { moveCurrentLayer(layers, id == laterButton ? 1 : -1); });
    case automaticCheck:
      return updateAutoSectorCorrection(isItemChecked(*this, id));
    case strengthSlider:
    case strengthNumber:
      // Noted before setStrength(), so that undo can find the old strength.
      noteUndo();
      // The number field is read by way of the slider, and using either one switches the automatic
      // on.
      setStrength(getSliderPos(*this, strengthSlider));
      return updateAutoSectorCorrection(true);
    default:
      page_.onCommand(id);
      masks_->onCommand(id);
      CorrectionDialog::onCommand(id);
  }
}

bool SelectiveCorrectionDialog::mayEscape() {
  // Asks only if masks were drawn; any answer but yes keeps the dialog open.
  return !masks_->hasDrawn() ||
         askYesNo(Text::warningCaption, "Die Masken aus diesem Fenster gehen verloren. Trotzdem abbrechen?",
                  this) == Answer::yes;
}

bool SelectiveCorrectionDialog::onContextMenu(int id, QPoint place) {
  return page_.onContextMenu(id, place);
}

void SelectiveCorrectionDialog::reset() {
  page_.resetSelectedSectors();
}

void SelectiveCorrectionDialog::resetAll() {
  edit().change([](FrameSettings& changed) {
    changed.sixColorShift = {};
    changeLayersOf(changed, [](ColorLayerSet& layers) {
      // The kind of the first layer is read before the assignment replaces it and is all that
      // survives of the layers. changeLayersOf() switches the new one on afterwards.
      layers = {.count = 1, .current = 1, .layers = {ColorLayer{.kind = layers.layers[0].kind}}};
    });
  });
  page_.resetZoom();
}

/// The colour that the current layer gets to see.
void SelectiveCorrectionDialog::pickSector(Point position, Qt::KeyboardModifiers modifiers) {
  FrameSettings before = frame();
  // Works on a copy of the frame and switches off the current layer and those after it. With three
  // layers and the second one current, only the first can still act on the colour.
  for (ColorLayer& later : std::span(&currentLayer(before.colorLayers),
                                     before.colorLayers.layers.data() + before.colorLayers.layers.size())) {
    later.enabled = 0;
  }
  if (const auto color = links_.colorAt(before, position)) page_.pick(*color, modifiers & Qt::ShiftModifier);
}

void SelectiveCorrectionDialog::setStrength(int strength) {
  if (strength == workbench().preferences().Internal_autoSatStrength) return;
  workbench().editPreferences([=](PreferencesRecord& preferences) {
    preferences.Internal_autoSatStrength = decltype(preferences.Internal_autoSatStrength)(strength);
  });
}

void SelectiveCorrectionDialog::updateAutoSectorCorrection(bool isOn) {
  FrameSettings changed = frame();
  // The shift is the automatic's own result: left in, it would enter the measurement and make the
  // frame differ from the measured one. The flag is evened out so that it does not count as a
  // difference either.
  changed.sixColorShift = {};
  changed.colorChangedFlag = measuredFrame_.colorChangedFlag;
  // Moving the strength from 10 to 25 changes no other setting, so measured_ still holds and only
  // the shift is computed again. A failed measurement leaves measured_ empty: the shift stays
  // zero, and the next call tries again.
  if (isOn && (!measured_ || changed != measuredFrame_)) {
    measured_ = links_.measureSixSectorValues(changed);
    measuredFrame_ = changed;
  }
  if (isOn && measured_) {
    changed.sixColorShift =
        computeSixCorrectionValues(*measured_, workbench().preferences().Internal_autoSatStrength);
  }
  // Reached with the automatic off too, where it writes the cleared shift.
  edit().set(changed);
}
