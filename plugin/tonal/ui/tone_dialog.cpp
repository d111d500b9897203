#include "tonal/ui/tone_dialog.h"

#include "settings/frames/channel_selection.h"
#include "settings/preferences.h"
#include "settings/ui/channel_buttons.h"
#include "widgets/input/held_keys.h"

namespace {

constexpr int doubleClickMilliseconds = 200;

}  // namespace

ToneDialog::ToneDialog(ToneTools& tools, Description description)
    : CorrectionDialog(tools.workbench(), std::move(description)),
      tools_(tools),
      working_(
          [this]() -> auto& { return curves_.workingCurveBlock; },
          [this](const ChannelCurveBlock& block) { writeWorking(block); }) {
  keepValue(tools.activePoints());
  keepWithFrame([&tools] { return [&tools, selection = tools.selection()] { tools.select(selection); }; });
  edit().watch(*this, [this](const FrameSettings&) { followFrame(); });
  connect(&tools, &ToneTools::changed, this, &ToneDialog::followFrame);
}

void ToneDialog::followFrame() {
  if (frame().toneBlocks != known_ || tools_.selection() != curves_.channelSelectionMask) {
    known_ = frame().toneBlocks;
    curves_.channelSelectionMask = tools_.selection();
    curves_.workingCurveBlock = known_.front();
    curves_.loadWorkingCurveBlock(frame());
    startChange();
  }
  working_.showAll();
}

void ToneDialog::startChange() {
  curves_.referenceCurveBlock = curves_.workingCurveBlock;
  atStart_ = known_;
}

void ToneDialog::writeWorking(const ChannelCurveBlock& block) {
  curves_.workingCurveBlock = block;
  edit().change([this](FrameSettings& changed) {
    changed.toneBlocks = atStart_;
    curves_.applyCurveEditToChannels(changed);
    known_ = changed.toneBlocks;
  });
}

void ToneDialog::settlePoints(ChannelCurveBlock& block) const {
  if (block.midtones != blockAtStart().midtones || block.midtoneMode != blockAtStart().midtoneMode)
    respaceCurvePointInputs(block);
  recomputeInactiveCurvePoints(block, tools_.activePoints());
}

Nodes ToneDialog::channelButtons() {
  const auto showButtons = [this](const ChannelCurveBlock&) {
    const std::uint8_t selection = tools_.selection();
    // With all colours selected, only the button for all looks pressed.
    const ChannelButtons buttons{isRgbModel(),
                                 selection == CurveEdit::allColors ? CurveEdit::master : selection};
    setChannelButtonImages(*this, buttons, {.histogramMode = 0});
  };
  Nodes buttons{toolButton(colorModel, "colours-rgb").with([=, this](QWidget& button) {
    working_.watch(button, showButtons);
  })};
  for (int id = allChannels;
       const char* art : {"channel-all", "channel-red", "channel-green", "channel-blue"})
    buttons.push_back(
        toolButton(id++, art).shownWhen(working_, [this](auto&) { return isColorFrame(frame()); }));
  return buttons;
}

Node ToneDialog::midtoneModeButton() {
  return unitButton(midtoneMode, "N").showing(working_, [](const ChannelCurveBlock& block) {
    return std::string(block.midtoneMode != 0 ? "L" : "N");
  });
}

void ToneDialog::selectChannel(int channel) {
  const bool isSecond =
      sinceChannelClick_.isValid() && sinceChannelClick_.elapsed() < doubleClickMilliseconds;
  sinceChannelClick_.start();
  const ChannelClick click{channel, isSecond, isShiftHeld(), isAltHeld()};
  std::uint8_t selection = tools_.selection();
  edit().change([&](FrameSettings& changed) { selection = selectEditChannels(selection, click, changed); });
  tools_.select(selection);
}

void ToneDialog::switchMidtoneMode() {
  ChannelCurveBlock block = blockAtStart();
  block.midtoneMode = block.midtoneMode == 0;
  for (ChannelCurveBlock& channel : atStart_) channel.midtoneMode = block.midtoneMode;
  settlePoints(block);
  working_.set(block);
}

void ToneDialog::onChangeStart(int id) {
  CorrectionDialog::onChangeStart(id);
  startChange();
}

void ToneDialog::onCommand(int id) {
  if (id == colorModel) {
    workbench().editPreferences([this](PreferencesRecord& p) { p.General_Colour_Model_RGB = !isRgbModel(); });
  } else if (id >= allChannels && id < firstColor + 3) {
    selectChannel(id - allChannels);
  } else if (id == midtoneMode) {
    switchMidtoneMode();
  } else {
    CorrectionDialog::onCommand(id);
  }
}
