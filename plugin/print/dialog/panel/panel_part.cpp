#include "print/dialog/panel/panel_part.h"

#include "print/dialog/units.h"

PanelPart::PanelPart(PrintDesk* desk)
    : CblDialog(nullptr, stringText(Text::layoutTitle)),
      desk_(*desk),
      editor_(desk->editor),
      settings_(
          [this]() -> auto& { return editor_.settings(); },
          [this](const PrintDialogSettings& changed) {
            editor_.changeSettings([&](PrintDialogSettings& settings) { settings = changed; });
          }) {
  connect(&editor_, &LayoutEditor::settingsChanged, this, [this] { settings_.showAll(); });
}

Node PanelPart::unitLabel(int id) {
  using enum EblMeasureUnit;
  return unitButton(id, unitName(inch))
      .bound(
          settings_, [](const PrintDialogSettings& settings) { return unitName(settings.unit); },
          [](PrintDialogSettings& settings, const std::string&) {
            settings.unit = settings.unit == inch ? centimeter : inch;
          });
}
