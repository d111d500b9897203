#pragma once

#include <algorithm>
#include <vector>

#include "imaging/scratch_picture.h"
#include "platform/geometry.h"

/// Some columns of one channel of line-planar rows.
template <class Sample>
ImageView<Sample> channelColumns(ImageView<Sample> rows, int channel, int left, int width) {
  return {rows.plane(0, channel).data() + left, rows.rows, width, 1, rows.stride};
}

/// Memory for one small picture after the other, which is neither fetched nor cleared for each.
template <class Sample>
class ReusedRows {
 public:
  ImageView<Sample> view(int rows, int width, int channels) {
    samples_.resize(std::max(samples_.size(), std::size_t(rows) * std::size_t(width * channels)));
    return {samples_.data(), rows, width, channels};
  }

 private:
  std::vector<Sample> samples_;
};

/// A whole picture in a scratch file, cut into narrow upright strips, so that a rectangle of any shape is
/// read in a few pieces. Any number of threads may read it. Throws as `ScratchPicture` does.
template <class Sample>
class StripPicture {
 public:
  /// Takes all rows of `source`.
  StripPicture(RowSource& source, const std::string& folder, Progress& progress)
      : format_(source.format()), strips_(formatOfStrips(format_), folder) {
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

  /// Fills line-planar `pixels` from `first` on; they lie within the bounds. `room` is for the way there.
  void read(Point first, ImageView<Sample> pixels, ReusedRows<Sample>& room) const {
    const auto strip = room.view(pixels.rows, stripWidth, pixels.channels);
    for (int done = 0; done < pixels.width;) {
      const int left = first.x + done, inStrip = left % stripWidth;
      const int width = std::min(stripWidth - inStrip, pixels.width - done);
      strips_.read(rowInFile(left, first.y), strip);
      copyColumns(strip, inStrip, pixels, done, width);
      done += width;
    }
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
