#include "tonal/ui/tone_tools.h"

#include "settings/preferences.h"

ToneTools::ToneTools(Workbench& workbench, ActivePoints& activePoints, ToneLinks links)
    : QObject(&workbench), workbench_(workbench), activePoints_(activePoints), links_(std::move(links)) {
  connect(&workbench, &Workbench::pictureChanged, this, [this] {
    select(CurveEdit::allColors);
    setHistogramDisplay({.mode = display_.mode});
  });
  const auto takeStoredMode = [this] {
    HistogramDisplay display = display_;
    display.mode = HistogramMode(workbench_.preferences().Internal_multiLevelHisto);
    setHistogramDisplay(display);
  };
  connect(&workbench, &Workbench::preferencesChanged, this, takeStoredMode);
  takeStoredMode();
}

std::uint8_t ToneTools::selection() const {
  return workbench_.frame().colorMode == FrameColorMode::color ? colors_ : CurveEdit::master;
}

void ToneTools::select(std::uint8_t selection) {
  std::uint8_t colors = selection & CurveEdit::allColors;
  if (colors == 0) colors = CurveEdit::allColors;
  if (std::exchange(colors_, colors) != colors) emit changed();
}

void ToneTools::setHistogramDisplay(const HistogramDisplay& display) {
  if (std::exchange(display_, display) == display) return;
  const auto mode = std::int16_t(display.mode);
  if (mode != workbench_.preferences().Internal_multiLevelHisto)
    workbench_.editPreferences([=](PreferencesRecord& stored) { stored.Internal_multiLevelHisto = mode; });
  emit changed();
}

void ToneTools::setMeasuredColor(const std::optional<ColorReading>& color) {
  const auto valuesOf = [](const std::optional<ColorReading>& reading) {
    return reading ? std::optional(std::pair(reading->before, reading->after)) : std::nullopt;
  };
  if (valuesOf(std::exchange(measured_, color)) != valuesOf(color)) emit changed();
}
