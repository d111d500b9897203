/*
 * Lets the user edit a motif preset while the frame shows its effect, and applies a chosen type to
 * the frame. Controls and preset list both write through `presetEdit_`, whose setter `tryOut` runs
 * the automatic anew from the frame as it was before the dialog. `chooseImageType` is the way in:
 * it opens the dialog for `motif::custom` and runs the automatic itself once a real type is known.
 */
#include "autodetect/ui/motif_dialog.h"

#include <algorithm>

#include "platform/string_table.h"
#include "settings/preferences.h"
#include "settings/stores/presets.h"
#include "tonal/point_pipettes.h"
#include "workbench/correction_dialog.h"
#include "workbench/preset_list.h"

namespace {

// The slider index is added to the three `first` numbers, so brightness has 21, 31 and 41. Each of
// these ranges needs four free numbers.
enum Item {
  presetList = 10,
  // One for each of `MotifPreset::Slider`.
  firstUsed = 20,
  firstSlider = 30,
  firstNumber = 40,
  keepCast = 50,
  keepHighlightCast,
  keepShadowCast,
};
constexpr int motifTips = 74500, motifPosition = 90;

/// Gives the preset of the frame's type, with the sliders that the frame has now.
MotifPreset presetOfFrame(Workbench& workbench) {
  const FrameSettings& frame = workbench.frame();
  const UserMotifs motifs = loadUserMotifs(workbench.appStore());
  MotifPreset preset = getMotifPreset(frame.originalType, motifs).value_or(MotifPreset{});
  // A user preset is shown as stored, even if the frame's sliders have been moved since. If it
  // can't be found, the dialog starts from an empty one.
  if (frame.originalType >= motif::firstOfUser) return preset;
  preset.cast =
      getMotifAutoFlags(frame.originalType, motifs, workbench.preferences().Auto_No_ColourCase_Remove);
  for (std::size_t i = 0; i < motifSliders.size(); ++i)
    preset.values[i] = frame.toneBlocks[editedChannels(frame).front()].*motifSliders[i];
  preset.isUsed.fill(1);
  return preset;
}

class MotifDialog : public CorrectionDialog {
 public:
  MotifDialog(Workbench& workbench, ImageAutomatic automatic)
      : CorrectionDialog(
            workbench, {.title = stringText(Text::motifTitle), .tips = motifTips, .position = motifPosition}),
        automatic_(std::move(automatic)),
        preset_(presetOfFrame(workbench)),
        presetBefore_(preset_),
        presetEdit_(
            [this]() -> auto& { return preset_; }, [this](const MotifPreset& preset) { tryOut(preset); }) {
    // The outer function copies the preset at the moment it is called; the inner one puts that
    // copy back and refreshes the controls.
    keepWithFrame([this] {
      return [this, copy = preset_] {
        preset_ = copy;
        presetEdit_.showAll();
      };
    });
    // The list attaches itself to the combo box that `content` creates, so the content has to be
    // there first.
    setContent(content());
    list_ = &PresetList::attach(*this, presetList, workbench, presets());
  }

  int chosenType() const {
    // Running the automatic again would replace what the user has corrected by hand since.
    if (preset_ == presetBefore_ && frame() == frameBefore()) return motif::custom;
    // Read afresh, since presets may have been saved or deleted while the dialog was open. Values
    // that match no stored preset have no type number, so the answer is `custom`.
    const UserMotifs motifs = loadUserMotifs(workbench().appStore());
    const auto found = std::ranges::find_if(
        motifs, [this](const UserMotif& each) { return !each.isFormer && each.preset == preset_; });
    return found == motifs.end() ? motif::custom : found->type;
  }

 private:
  Node content() {
    const auto keeps = [this](int id, const std::string& text, std::uint8_t CastFlags::*flag) {
      return check(id, text).bound(
          presetEdit_, [flag](auto& preset) -> auto& { return preset.cast.*flag; });
    };
    // `keepCast` outweighs the flags for the two ends, so these are disabled while it is set, but
    // they hold their values.
    const auto removesCast = [](const MotifPreset& preset) { return !preset.cast.keepCast; };
    return column({row({label("Motiv:"), combo(presetList).stretched()}),
                   group("Gradation nach der Automatik", {sliderRow("Kontrast", MotifPreset::contrast),
                                                          sliderRow("Helligkeit", MotifPreset::brightness),
                                                          sliderRow("Lichter", MotifPreset::highlights),
                                                          sliderRow("Tiefen", MotifPreset::shadows)}),
                   group("Farbstich erhalten",
                         {keeps(keepCast, "Im ganzen Bild", &CastFlags::keepCast),
                          keeps(keepHighlightCast, "In den Lichtern", &CastFlags::keepHighlightCast)
                              .enabledWhen(presetEdit_, removesCast),
                          keeps(keepShadowCast, "In den Tiefen", &CastFlags::keepShadowCast)
                              .enabledWhen(presetEdit_, removesCast)}),
                   correctionButtons()});
  }

  // `index` is a `MotifPreset::Slider` and picks value, use flag, limit and control numbers
  // together. The lambdas return references because the controls write through them.
  Node sliderRow(const std::string& name, int index) {
    const auto isUsed = [index](auto& preset) -> auto& {
      return preset.isUsed[index];
    };
    const auto value = [index](auto& preset) -> auto& {
      return preset.values[index];
    };
    const int limit = motifSliderLimits[index];
    return row({check(firstUsed + index, name).bound(presetEdit_, isUsed),
                slider(firstSlider + index, -limit, limit)
                    .neutral(0)
                    .byDefault(0)
                    .bound(presetEdit_, value)
                    .enabledWhen(presetEdit_, isUsed),
                number(firstNumber + index).enabledWhen(presetEdit_, isUsed)});
  }

  Presets presets() {
    return {.type = motifPresetType,
            .current = [this] { return bytesOfRecord(preset_); },
            .apply =
                [this](const RecordBytes& record) {
                  // Bytes that don't form a preset are ignored, and out-of-range sliders are
                  // clamped before they reach the controls.
                  if (const auto preset = recordFromBytes<MotifPreset>(record))
                    presetEdit_.set(withinLimits(*preset));
                },
            .namePrompt = Text::motifPrompt,
            .namePrefix = stringText(Text::motifTitle) + " ",
            .listing = {.dataSize = sizeof(MotifPreset), .isSorted = true},
            .former = formerMotifType};
  }

  /// Shows what choosing the preset would make of the frame.
  void tryOut(const MotifPreset& preset) {
    // Comes before `preset_` changes, so that the state noted is still the former one.
    noteUndo();
    preset_ = preset;
    // Starting from the earlier frame keeps one trial from adding to the last. Setting the same
    // type again clears its sliders.
    FrameSettings plain = frameBefore();
    setImageType(plain, plain.originalType);
    edit().set(automatic_(plain, {.preset = preset}));
    list_->selectMatching();
  }

  // Uses all four sliders at 0 and keeps no cast; going through `presetEdit_` updates the frame as
  // well.
  void reset() override { presetEdit_.set({.isUsed = {1, 1, 1, 1}}); }

  ImageAutomatic automatic_;
  // `presetBefore_` is initialised from `preset_`, so their order matters.
  MotifPreset preset_, presetBefore_;
  Edit<MotifPreset> presetEdit_;
  PresetList* list_ = nullptr;
};

}  // namespace

int runMotifDialog(Workbench& workbench, const ImageAutomatic& automatic) {
  MotifDialog dialog(workbench, automatic);
  return dialog.runModal() == okCommand ? dialog.chosenType() : motif::custom;
}

void chooseImageType(Workbench& workbench, int type, const ImageAutomatic& automatic,
                     const AutomaticCall& call) {
  if (type == motif::custom) type = runMotifDialog(workbench, automatic);
  // Still `custom` means that the dialog was not confirmed or its result has no stored type.
  // Running the automatic then would replace the frame that the dialog left.
  if (type == motif::custom) return;
  FrameSettings frame = workbench.frame();
  // The type must be set before the automatic runs, which takes its preset from it unless `call`
  // brings one.
  setImageType(frame, type);
  workbench.changeFrame(automatic(frame, call), Refresh::settled);
}
