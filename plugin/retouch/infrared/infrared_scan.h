#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "retouch/defect_fill.h"

/// 65,536 entries; an empty table changes nothing.
using EngineToneTable = std::vector<std::uint16_t>;

/// What infrared removal must know of a scan, apart from its pixels.
struct InfraredScan {
  int resolution = 300;              ///< of the pixels that are cleaned, per inch of the film
  int makerId = 0, modelNumber = 0;  ///< of the scanner; 0 when the file doesn't say
  bool isScannedAlongRows = false;   ///< the scanner moved along the rows, as they lie here
  bool isInverted = false;           ///< a negative that has been made a positive, so that its dust is bright
  bool isKodachrome = false;
  double linearGamma = 1;  ///< makes linear samples of 16 bits look even; 1 for all others
  /// The light that passed the film has another gamma than the infrared: what dust leaves of it is what it
  /// leaves of the infrared, to this power.
  double lightExponent = 1;
  /// Each channel has a table from the light that passed the film to the visible sample, and back.
  std::array<EngineToneTable, 3> forward = {}, inverse = {};
};

/// A level of 255 in the range of a sample.
template <class Sample>
constexpr int scaledLevel(int level) {
  return level << (8 * (sizeof(Sample) - 1));
}

/// The dust of a negative is white, and a pixel that has got there no longer tells its light.
template <class Sample>
bool hasLostItsLight(SourceView<Sample> visible, int y, int x, const InfraredScan& scan) {
  return scan.isInverted && isWhite<Sample>(visible, y, x);
}

template <class Sample>
int throughTable(const EngineToneTable& table, int sample) {
  constexpr int shift = 16 - 8 * sizeof(Sample);
  return table.empty() ? sample : table[sample << shift] >> shift;
}
