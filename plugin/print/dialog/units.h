#pragma once

#include <string>

#include "platform/string_table.h"
#include "platform/text.h"
#include "print/layout/layout.h"

inline std::string unitName(EblMeasureUnit unit) {
  using enum EblMeasureUnit;
  return stringText(unit == inch ? Text::unitInch : unit == centimeter ? Text::unitCm : Text::unitMm);
}

inline std::string lengthText(double millimeters, EblMeasureUnit unit) {
  return formatFixedPoint(millimeters / millimetersPer(unit), 1);
}
