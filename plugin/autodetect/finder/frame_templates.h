#pragma once

#include <vector>

#include "platform/geometry.h"
#include "platform/string_table.h"

/// A layout that the frame finder offers.
struct FrameTemplate {
  Text name = Text::none;
  int width = 0, height = 0;  ///< of a picture, in mm; height 0: any medium format; both 0: any size
  bool slideMount = false, filmStrip = false;
  std::vector<DoubleRect> holderSlots{};  ///< in mm on the scanner's bed

  /// Otherwise the search takes whatever stands out from the background.
  bool isSearchedBySize() const;
};

/// Finds every picture.
FrameTemplate allFramesTemplate();

/// The formats that fit an area of so many inches; never none.
std::vector<FrameTemplate> formatTemplates(double width, double height);
/// The holders of the scanner that made the picture.
std::vector<FrameTemplate> holderTemplates(int makerId, int modelNumber);
