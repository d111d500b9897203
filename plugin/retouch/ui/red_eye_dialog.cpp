#include "retouch/ui/red_eye_dialog.h"

#include "colorcorrection/ui/masks/mask_controls.h"
#include "colorcorrection/ui/masks/mask_outline.h"
#include "platform/record_text.h"
#include "platform/string_table.h"

namespace {

constexpr int redEyeTips = 1588, redEyePosition = 39;
constexpr int defaultDetection = 25, defaultDarkness = 30;
constexpr int instructions = 1400;
enum Text { title = 26111, instructionsText = 77510 };

bool hasMask(const FrameSettings& frame) {
  return frame.redEyeMaskName[0] != 0;
}

}  // namespace

RedEyeDialog::RedEyeDialog(Workbench& workbench)
    : CorrectionDialog(workbench,
                       {.title = stringText(title), .tips = redEyeTips, .position = redEyePosition}) {
  setContent(column(
      {row({paragraph(instructions, stringText(instructionsText)).stretched(),
            button(switchOff, "Aus").enabledWhen(edit(), hasMask).aligned(Qt::AlignBottom)}),
       maskRow(redEyeMaskType),
       row({label("Erkennung:"),
            slider(detection, 0, 100)
                .byDefault(defaultDetection)
                .bound(edit(), &FrameSettings::redEyeStrength),
            number()}),
       row({label("Dunkelheit:"),
            slider(darkness, 0, 100).byDefault(defaultDarkness).bound(edit(), &FrameSettings::redEyeSoftness),
            number()}),
       correctionButtons()}));
  keepRecords(workbench.deviceStore(), redEyeMaskType);

  // Eyes are framed with rectangles, whatever tool was in hand the last time.
  workbench.editPreferences([](PreferencesRecord& preferences) {
    preferences.Internal_RedEye_Mask_Mode = std::uint8_t(MaskShape::rectangle);
  });
  masks_ = new MaskControls(*this, workbench,
                            {.type = redEyeMaskType,
                             .name = [this] { return textFromField(frame().redEyeMaskName); },
                             .setName = [this](const std::string& name) { setMaskName(name); },
                             .noteUndo = [this] { noteUndo(); }});
  if (!masks_->currentMask()) setMaskName({});
  masks_->takeTool(hasMask(frame()) ? MaskAction::add : MaskAction::replace);
}

void RedEyeDialog::drawOutline(QPainter& painter) const {
  if (const auto mask = masks_->currentMask())
    drawMaskOutline(painter, *mask, maskPlacementOnPreview(workbench()));
}

void RedEyeDialog::onCommand(int id) {
  if (id == switchOff) deleteMask();
  masks_->onCommand(id);
  CorrectionDialog::onCommand(id);
}

void RedEyeDialog::reset() {
  edit().change([](FrameSettings& frame) {
    frame.redEyeStrength = defaultDetection;
    frame.redEyeSoftness = defaultDarkness;
  });
}

void RedEyeDialog::setMaskName(const std::string& name) {
  edit().change([&](FrameSettings& frame) { textToField(name, frame.redEyeMaskName); });
  workbench().reloadRecords();
}

/// The mask stays in the store while another frame names it.
void RedEyeDialog::deleteMask() {
  const std::string name = textFromField(frame().redEyeMaskName);
  const auto namesIt = [&](const FrameSettings& frame) {
    return textFromField(frame.redEyeMaskName) == name;
  };
  beginChange();
  noteUndo();
  if (std::ranges::count_if(workbench().frames(), namesIt) == 1)
    deleteStoredMask(workbench().deviceStore(), redEyeMaskType, name);
  setMaskName({});
  masks_->takeTool(MaskAction::replace);
}
