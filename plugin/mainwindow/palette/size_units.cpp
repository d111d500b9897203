#include "mainwindow/palette/frame_size.h"
#include "platform/string_table.h"
#include "settings/preferences.h"

namespace {

/// They stand by `MeasureUnit`.
constexpr std::array sizeUnitTexts{Text::unitInch, Text::unitCm, Text::unitPica, Text::unitPoint,
                                   Text::unitPixel};

}  // namespace

SizeUnits unitsOf(const PreferencesRecord& preferences) {
  return {.size = preferences.General_Measure_Units,
          .isRulingMetric = preferences.General_Measure_Units_I != 0,
          .isResolutionMetric = preferences.General_Measure_Units_A != 0};
}

void chooseNextSizeUnit(PreferencesRecord& preferences) {
  const auto unit = MeasureUnit((std::size_t(preferences.General_Measure_Units) + 1) % sizeUnitTexts.size());
  preferences.General_Measure_Units = unit;
  if (unit <= MeasureUnit::centimeter) preferences.General_Measure_Units_I = unit == MeasureUnit::centimeter;
}

std::string sizeUnitText(const SizeUnits& units) {
  return stringText(sizeUnitTexts[std::size_t(units.size) % sizeUnitTexts.size()]);
}

std::string rulingUnitText(const SizeUnits& units) {
  return stringText(units.isRulingMetric ? Text::unitLpcm : Text::unitLpi);
}
