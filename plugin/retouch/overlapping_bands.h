#pragma once

#include <algorithm>
#include <vector>

#include "imaging/scratch_picture.h"

/// Rows of a picture that are worked on together. Only those of the core count; the margins above and below
/// give them their surroundings.
struct Band {
  int top = 0, bottom = 0;
  int coreTop = 0, coreBottom = 0;

  template <class Sample>
  ImageView<Sample> coreOf(ImageView<Sample> rows) const {
    return rows.band(coreTop - top, coreBottom - coreTop);
  }
};

/// Bands whose cores cover the picture. With `coreRows` 0 their height suits its width.
inline std::vector<Band> overlappingBands(const RowFormat& picture, int margin, int coreRows = 0) {
  constexpr int corePixels = 3'000'000, fewestRows = 64;
  if (coreRows == 0) coreRows = std::max(corePixels / std::max(picture.width, 1), fewestRows);
  std::vector<Band> bands;
  for (int top = 0; top < picture.height; top += coreRows) {
    const int bottom = std::min(top + coreRows, picture.height);
    bands.push_back({std::max(top - margin, 0), std::min(bottom + margin, picture.height), top, bottom});
  }
  return bands;
}

/// Room for one band after the other; fresh memory for each would cost more time than the work.
template <class Sample>
class BandBuffer {
 public:
  /// The rows last until the next call.
  ImageView<Sample> readBand(const ScratchPicture& picture, const Band& band) {
    const RowFormat& format = picture.format();
    const int rows = band.bottom - band.top;
    // The first band has no upper margin, but the next one will.
    const int room = std::min(rows + (band.top == 0 ? band.bottom - band.coreBottom : 0), format.height);
    if (rows_.rows() < rows) rows_ = Image<Sample>(room, format.width, format.channels());
    picture.read(band.top, rows_.view().band(0, rows));
    return rows_.view().band(0, rows);
  }

 private:
  Image<Sample> rows_;
};
