#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/separation/separation.h"
#include "imaging/bitmap.h"
#include "session/host_facts.h"
#include "tonal/level_numbers.h"
#include "workbench/workbench.h"

/// They are numbered as in `General_Colour_Model`.
enum class ReadoutSpace { rgb, cmyk, lab, cmy, hsl, grey, lch };
constexpr int readoutSpaceCount = int(ReadoutSpace::lch) + 1;

std::string readoutSpaceName(ReadoutSpace space);
/// What stands before each of `ColorReadout::values`.
std::vector<std::string> readoutLabels(ReadoutSpace space);

struct ColorReadout {
  /// Inks are followed by their sum.
  std::vector<int> values;
  /// Among inks, for a colour that can't be printed: what the print will show.
  std::optional<RgbColor> printedInstead = {};
};

/// Puts colours of the working space into numbers. Its tables are made when they are first needed: keep it
/// until the settings change.
class ColorReader {
 public:
  ColorReader(const ColorSettings& colors, const WorkingSpace& space, const HostFacts& host);

  /// The colours of a reading as they are put into numbers of `space`.
  ColorReading asDelivered(const ColorReading& reading, const FrameSettings& frame, ReadoutSpace space);
  ColorReadout read(RgbColor color, ReadoutSpace space);

 private:
  RgbColor levelInFile(RgbColor neutral);
  ColorReadout readInks(RgbColor color);
  std::vector<int> readLab(RgbColor color);

  ColorSettings colors_;
  WorkingSpace space_;
  HostFacts host_;
  std::optional<std::vector<std::uint16_t>> greyLevels_;  ///< none when a profile can't be used
  std::unique_ptr<const LabTables> lab_;
  /// It is null when the host separates.
  std::optional<std::unique_ptr<const Separation>> separation_;
};
