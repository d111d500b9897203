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
  constexpr int corePixels = 4'000'000, fewestRows = 64;
  if (coreRows == 0) coreRows = std::max(corePixels / std::max(picture.width, 1), fewestRows);
  std::vector<Band> bands;
  for (int top = 0; top < picture.height; top += coreRows) {
    const int bottom = std::min(top + coreRows, picture.height);
    bands.push_back({std::max(top - margin, 0), std::min(bottom + margin, picture.height), top, bottom});
  }
  return bands;
}

template <class Sample>
Image<Sample> readBand(const ScratchPicture& picture, const Band& band) {
  Image<Sample> rows(band.bottom - band.top, picture.format().width, picture.format().channels());
  picture.read(band.top, rows.view());
  return rows;
}
