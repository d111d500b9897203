#pragma once

#include <algorithm>
#include <vector>

#include "imaging/parallel_rows.h"
#include "imaging/scratch_picture.h"

// Beyond its edges a picture goes on as its own mirror image, so that a screen goes on as a screen.

inline int mirroredIndex(int index, int count) {
  const int place = (index % (2 * count) + 2 * count) % (2 * count);
  return place < count ? place : 2 * count - 1 - place;
}

/// Copies `plane` into `padded`, with `border` more samples on either side.
template <class Sample>
void padPlane(std::span<const Sample> plane, int border, Sample* padded) {
  const int width = int(plane.size());
  std::ranges::copy(plane, padded + border);
  for (int i = 1; i <= border; ++i) {
    padded[border - i] = plane[mirroredIndex(-i, width)];
    padded[border + width - 1 + i] = plane[mirroredIndex(width - 1 + i, width)];
  }
}

/// Room for one band after the other; it grows as needed.
template <class Sample>
class MirroredBandBuffer {
 public:
  ImageView<Sample> view(int rows, int width, int channels) {
    if (image_.rows() < rows || image_.width() != width || image_.channels() != channels)
      image_ = Image<Sample>(rows, width, channels);
    return image_.view().band(0, rows);
  }

  /// Rows of `picture`, with `margin` more above and below them.
  ImageView<Sample> read(const ScratchPicture& picture, int firstRow, int rows, int margin) {
    const RowFormat& format = picture.format();
    const auto band = view(rows + 2 * margin, format.width, format.channels());
    parallelRows(band.rows, [&](int y) {
      picture.read(mirroredIndex(firstRow - margin + y, format.height), band.band(y, 1));
    });
    return band;
  }

 private:
  Image<Sample> image_;
};
