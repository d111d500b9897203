#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "imaging/image_view.h"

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

/// The dust of a negative is white. Where most channels have got there, they no longer tell their light.
template <class Sample>
bool hasLostItsLight(SourceView<Sample> visible, int y, int x, const InfraredScan& scan) {
  int white = 0;
  for (int c = 0; c < visible.channels; ++c)
    white += visible.plane(y, c)[x] == std::numeric_limits<Sample>::max();
  return scan.isInverted && white > visible.channels / 2;
}

template <class Sample>
int throughTable(const EngineToneTable& table, int sample) {
  constexpr int shift = 16 - 8 * sizeof(Sample);
  return table.empty() ? sample : table[sample << shift] >> shift;
}
