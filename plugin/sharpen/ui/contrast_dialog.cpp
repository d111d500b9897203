#include "sharpen/ui/contrast_dialog.h"

#include "platform/string_table.h"
#include "sharpen/contrast/adaptive_contrast.h"
#include "widgets/controls/help_button.h"

namespace {

constexpr int contrastTips = 516, contrastPosition = 45;

}  // namespace

ContrastDialog::ContrastDialog(Workbench& workbench)
    : CorrectionDialog(workbench, {.title = stringText(Text::adaptiveContrastTitle),
                                   .tips = contrastTips,
                                   .position = contrastPosition}) {
  workbench.editFrame([](FrameSettings& frame) { frame.adaptiveContrastOn = 1; });
  const ContrastSettings usual;
  const auto percent = [&](const char* name, Node control, int numberId, auto field) {
    return row({label(name), control.bound(edit(), field), number(numberId), label("%")});
  };
  setContent(
      column({row({check(isOn, "Benutze ZEBO").bound(edit(), &FrameSettings::adaptiveContrastOn), space(),
                   helpButton(help, contrastTips)}),
              group("Einstellungen für ZEBO",
                    {percent("Stärke:", slider(strength, 0, 100).byDefault(usual.strength), strengthNumber,
                             &FrameSettings::adaptiveContrastAmount),
                     percent("Schatten Breite:", slider(shadowWidth, 0, 100).byDefault(usual.shadowWidth),
                             shadowWidthNumber, &FrameSettings::adaptiveContrastLights),
                     percent("Sättigung:", slider(saturation, 1, 100).byDefault(usual.saturation),
                             saturationNumber, &FrameSettings::adaptiveContrastShadows)})
                  .enabledWhen(edit(), &FrameSettings::adaptiveContrastOn),
              correctionButtons()}));
}

void ContrastDialog::reset() {
  edit().change([this](FrameSettings& frame) {
    frame.adaptiveContrastAmount = frameBefore().adaptiveContrastAmount;
    frame.adaptiveContrastLights = frameBefore().adaptiveContrastLights;
    frame.adaptiveContrastShadows = frameBefore().adaptiveContrastShadows;
  });
}
