/*
 * Edits how colours become grey, either by three channel weights or by six colour sectors, and
 * tries each state out on the preview. Edits by hand and presets go through settings_, which notes
 * an undo step for a real change and calls setValues; that stores the values, refreshes the
 * controls and hands them to tryOut_. Undo comes back through setValues as well, without a new
 * step. The stores are written at OK only, and the frame is changed merely for the colour preview
 * and put back when the dialog closes.
 */
#include "colorcorrection/ui/grey/grey_dialog.h"

#include <QLabel>

#include "colorcorrection/ui/grey/weights_bar.h"
#include "colorcorrection/ui/wheel/step_bar.h"
#include "platform/string_table.h"
#include "settings/frames/frame_defaults.h"
#include "settings/preferences.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "workbench/preset_list.h"

namespace {

constexpr int greyHelp = 590;
enum Tips { dialogTips = 1573, sectorTips = 1575, weightTips = 1576 };
/// Their ids in the tables of tips.
constexpr int okTip = 1621, firstStripTip = 1619;
constexpr int greyPosition = 34, whiteFilter = 0, colors = 6;

constexpr std::array channelNames{"Rot", "Grün", "Blau"};
constexpr std::array colorLetters{"R", "G", "B", "C", "M", "Y"};

void centre(QWidget& text) {
  static_cast<QLabel&>(text).setAlignment(Qt::AlignCenter);
}

}  // namespace

void runGreyConversionDialog(Workbench& workbench, const GreyTrial& tryOut) {
  const bool isOneChannel = workbench.preferences().Special_Colour_Filter != whiteFilter;
  if (isOneChannel && askYesNo(Text::noteCaption, Text::askForWhiteFilter, workbench.window()) != Answer::yes)
    return;
  // The dialog is a temporary that is gone before the preferences change. The filter is reset only
  // after OK, so Cancel keeps the single channel although the question was answered with yes.
  if (GreyConversionDialog(workbench, tryOut).runModal() == okCommand && isOneChannel) {
    workbench.editPreferences(
        [](PreferencesRecord& preferences) { preferences.Special_Colour_Filter = whiteFilter; });
  }
  // Ends the trial after OK and Cancel alike, so the preview goes back to the stored settings.
  tryOut({});
}

// pipette_ is declared before picking_, so on destruction the tool scope ends while the pipette
// still exists.
GreyConversionDialog::GreyConversionDialog(Workbench& workbench, GreyTrial tryOut)
    : CorrectionDialog(workbench, {.title = stringText(Text::greyCorrectionTitle) + " (KR2T)",
                                   .position = greyPosition,
                                   .resetItem = resetButton,
                                   .cancelItem = cancelButton}),
      tryOut_(std::move(tryOut)),
      values_(loadGreyConversionSettings(workbench.deviceStore(), workbench.appStore())),
      settings_(
          [this]() -> auto& { return values_; },
          [this](const GreyConversionSettings& values) {
            // The comparison needs the old values_, so it comes before setValues. Setting equal
            // values leaves no undo step.
            if (values != values_) noteUndo();
            setValues(values);
          }),
      pipette_([this](Point position, Qt::KeyboardModifiers) { markColorAt(position); }),
      picking_(workbench.useTool(pipette_)) {
  setContent(content());
  registerDialogToolTips(*this, dialogTips, hintOf);
  // This sets presets_, which the watcher below uses, so it has to come before the watcher can
  // run.
  attachPresets();
  settings_.watch(*this, [this](const GreyConversionSettings& values) {
    item<WeightsBar>(*this, weightsBar)->setWeights(values.weights);
    presets_->selectMatching();
  });
  // The outer function copies the values when a state is kept, and the function it returns puts
  // that copy back. It uses setValues, not settings_, so restoring notes no step of its own.
  keepWithFrame([this] { return [this, copy = values_] { setValues(copy); }; });
  // The store may hold a mode that isn't offered.
  if (values_.mode != GreyMode::weights) values_.mode = GreyMode::sixSectors;
  // Fills the controls and starts the trial, so the preview matches the dialog from the start.
  setValues(values_);
}

Node GreyConversionDialog::content() {
  return column(
      {row({label("Parameter:"), combo(presetCombo).stretched(), helpButton(help, greyHelp)}),
       tabs(modeTabs, {weightsPage(), sectorsPage()})
           .chooses(settings_, &GreyConversionSettings::mode, {GreyMode::weights, GreyMode::sixSectors})
           .stretched(),
       check(colorPreview, "RGB Vorschau"), correctionButtons(resetButton, cancelButton)});
}

Node GreyConversionDialog::weightsPage() {
  Nodes names, shares;
  for (int channel = 0; channel < 3; ++channel) {
    const auto share = [channel](const GreyConversionSettings& values) {
      // Rounded, not cut off: 0.29 * 100 falls just short of 29 in floating point and would
      // otherwise show as 28.
      return std::to_string(std::lround(values.weights[channel] * 100)) + " %";
    };
    names.push_back(label(firstChannelName + channel, channelNames[channel]).with(centre).stretched());
    shares.push_back(label(firstWeight + channel).with(centre).showing(settings_, share).stretched());
  }
  return page(stringText(Text::greyWeightsTab),
              {space(), control<WeightsBar>(weightsBar), table({row(names), row(shares)}), space()});
}

Node GreyConversionDialog::sectorsPage() {
  const auto narrow = [](QWidget& field) { field.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); };
  Nodes letters, strips, numbers;
  for (int color = 0; color < colors; ++color) {
    const auto get = [color](const GreyConversionSettings& values) { return greyBrightness(values, color); };
    const auto set = [=](GreyConversionSettings& values, int value) {
      // A typed number is turned into a step from the present one: going from 10 to -25 is a step
      // of -35.
      stepGreyBrightness(values, color, value - get(values));
    };
    letters.push_back(label(firstColorName + color, colorLetters[color]).with(centre));
    strips.push_back(control<StepBar>(firstStrip + color, SectorChange::lightness, channelHues[color])
                         .aligned(Qt::AlignHCenter));
    numbers.push_back(number(firstValue + color, -largestSectorValue, largestSectorValue)
                          .with(narrow)
                          .bound(settings_, get, set));
  }
  return page(stringText(Text::greySectorsTab),
              {table({row(letters), row(strips), row(numbers)}).stretched()});
}

std::optional<Hint> GreyConversionDialog::hintOf(int id) {
  // The tests depend on their order. OK comes first, before a range can claim it; then the id
  // blocks follow from the highest down, so each >= catches only what is left. Strip 1652 becomes
  // tip 1652 - 1650 + 1619 = 1621. Ids from 1359 to 1624, such as the help button, get no hint.
  if (id == okCommand) return getTableHint(dialogTips, okTip);
  if (id >= firstStrip) return getTableHint(sectorTips, id - firstStrip + firstStripTip);
  if (id >= firstChannelName || id <= weightsBar) return getTableHint(weightTips, id);
  if (id >= firstValue) return getTableHint(sectorTips, id);
  return {};
}

void GreyConversionDialog::attachPresets() {
  const auto apply = [this](const RecordBytes& record) {
    // A preset is applied as an ordinary edit, so Undo can take it back.
    settings_.change([&](GreyConversionSettings& values) { takeGreyPreset(record, values); });
  };
  presets_ = &PresetList::attach(
      *this, presetCombo, workbench(),
      {.type = greyConversionType,
       .current = [this] { return bytesOfRecord(values_); },
       .apply = apply,
       .matches = [this](const RecordBytes& record) { return matchesGreyPreset(record, values_); },
       .namePrompt = Text::greyPresetPrompt,
       .namePrefix = stringText(Text::greyPresetPrefix),
       .listing = {.lowestId = 1, .dataSize = sizeof(GreyConversionSettings), .isSorted = true},
       .deleteText = Text::deleteGreyPresets,
       .saveText = Text::saveGreyPreset});
}

void GreyConversionDialog::setValues(const GreyConversionSettings& values) {
  values_ = values;
  settings_.showAll();
  tryOut_(values_);
}

/// The colours that the grey is made of, so without selective corrections. This is no change that Undo or
/// Cancel should know of.
void GreyConversionDialog::showInColor(bool inColor) {
  // Starting from the earlier frame, not the present one, makes switching the preview off restore
  // the frame exactly.
  FrameSettings shown = frameBefore();
  if (inColor) {
    shown.colorMode = FrameColorMode::color;
    shown.colorLayers = defaultColorLayers();
    shown.sixColorShift = {};
  }
  // This runs after every command, so the comparison spares the workbench a change when nothing
  // differs.
  if (shown != frame()) workbench().changeFrame(shown, Refresh::settled);
}

void GreyConversionDialog::markColorAt(Point position) {
  const auto reading = workbench().readColor(position);
  // Where no colour can be read, the earlier marks stay.
  if (!reading) return;
  const int hue = hueOfColor(reading->before), marked = SectorGrid{colors}.sectorOfHue(hue);
  // Each channel covers 120 degrees around its own hue: 300 gives 360 / 120 = 3, % 3 = 0, red; 59
  // still gives 0, 60 gives 1, green, and 240 gives 2, blue.
  item<WeightsBar>(*this, weightsBar)->setMarked((hue + 60) / 120 % 3);
  for (int color = 0; color < colors; ++color)
    item<StepBar>(*this, firstStrip + color)->setMarked(color == marked);
}

void GreyConversionDialog::reset() {
  // Only the page in use is reset; the values of the other mode stay.
  settings_.change([](GreyConversionSettings& values) {
    if (values.mode == GreyMode::weights) {
      values.weights = GreyConversionSettings().weights;
    } else {
      values.sixSectorValues = {};
    }
  });
}

void GreyConversionDialog::onCommand(int id) {
  if (const int color = id - firstStrip; color >= 0 && color < colors) {
    const int step = item<StepBar>(*this, id)->step();
    settings_.change([=](GreyConversionSettings& values) { stepGreyBrightness(values, color, step); });
  }
  if (id == weightsBar) {
    settings_.change([=, this](GreyConversionSettings& values) {
      values.weights = item<WeightsBar>(*this, id)->weights();
    });
  }
  const auto stored = [this] {
    return loadGreyConversionSettings(workbench().deviceStore(), workbench().appStore());
  };
  // Whoever only looks at an old picture changes nothing for new ones.
  if (id == okCommand && values_ != stored()) {
    // A failure here is reported, while one in the store for new pictures is passed over. In both
    // cases the command goes on to the base class.
    if (!saveGreyConversionSettings(workbench().deviceStore(), values_))
      showError(Text::greyCorrectionNotStored, this);
    (void)saveGreyConversionSettings(workbench().appStore(), values_);  // for new pictures
  }
  CorrectionDialog::onCommand(id);
  // This has to follow the base class, which closes the dialog on OK or Cancel: isVisible is then
  // false, and the frame goes back to its earlier state even with the preview still checked.
  showInColor(isVisible() && isItemChecked(*this, colorPreview));
}
