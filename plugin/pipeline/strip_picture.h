#pragma once

#include <algorithm>

#include "imaging/scratch_picture.h"
#include "platform/geometry.h"

/// Some columns of one channel of line-planar rows.
template <class Sample>
ImageView<Sample> channelColumns(ImageView<Sample> rows, int channel, int left, int width) {
  return {rows.plane(0, channel).data() + left, rows.rows, width, 1, rows.stride};
}

/// A whole picture in a scratch file, cut into narrow upright strips, so that a rectangle of any shape is
/// read in a few pieces. Any number of threads may read it. Throws as `ScratchPicture` does.
template <class Sample>
class StripPicture {
 public:
  /// Takes all rows of `source`.
  StripPicture(RowSource& source, Progress& progress)
      : format_(source.format()), strips_(formatOfStrips(format_)) {
    Image<Sample> band(format_.bandRows(), format_.width, format_.channels());
    Image<Sample> strip(band.rows(), stripWidth, band.channels());
    for (int top = 0; top < format_.height; top += band.rows()) {
      const int rows = std::min(band.rows(), format_.height - top);
      const auto from = band.view().band(0, rows), to = strip.view().band(0, rows);
      source.read(from);
      for (int left = 0; left < format_.width; left += stripWidth) {
        copyColumns(from, left, to, 0, std::min(stripWidth, format_.width - left));
        strips_.write(rowInFile(left, top), to);
      }
      progress.report(top + rows, format_.height);
    }
  }

  Rect bounds() const { return {0, 0, format_.width, format_.height}; }

  /// Line-planar; `rect` lies within the bounds.
  Image<Sample> read(const Rect& rect) const {
    Image<Sample> pixels(rectHeight(rect), rectWidth(rect), format_.channels());
    Image<Sample> strip(pixels.rows(), stripWidth, pixels.channels());
    for (int left = rect.left; left < rect.right;) {
      const int inStrip = left % stripWidth, width = std::min(stripWidth - inStrip, rect.right - left);
      strips_.read(rowInFile(left, rect.top), strip.view());
      copyColumns(strip.view(), inStrip, pixels.view(), left - rect.left, width);
      left += width;
    }
    return pixels;
  }

 private:
  static constexpr int stripWidth = 128;

  /// The strips stand one below the other.
  static RowFormat formatOfStrips(RowFormat format) {
    format.height *= (format.width - 1) / stripWidth + 1;
    format.width = stripWidth;
    return format;
  }
  int rowInFile(int column, int row) const { return column / stripWidth * format_.height + row; }

  static void copyColumns(ImageView<Sample> from, int fromLeft, ImageView<Sample> to, int toLeft, int width) {
    for (int y = 0; y < from.rows; ++y) {
      for (int channel = 0; channel < from.channels; ++channel)
        std::copy_n(from.plane(y, channel).data() + fromLeft, width, to.plane(y, channel).data() + toLeft);
    }
  }

  RowFormat format_;
  ScratchPicture strips_;
};
