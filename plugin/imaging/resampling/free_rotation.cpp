#include "imaging/resampling/free_rotation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "imaging/geometry/quad.h"
#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"

using std::numbers::pi;

namespace {

constexpr int turnedBlockLength = 128;

/// The line through the source along which a destination row is sampled, in sixteenths of a pixel.
struct SamplingLine {
  float cosine, sine;  ///< how far the next pixel lies to the right, and above
  float columnStart, rowStart;
  Point centre;             ///< source pixel that the centre of rotation falls on
  int lastColumn, lastRow;  ///< of the source
};

/// The four source pixels around each position, and how much they count: 256 in all.
struct Neighbours {
  int left[turnedBlockLength], right[turnedBlockLength], above[turnedBlockLength], below[turnedBlockLength];
  int aboveLeft[turnedBlockLength], aboveRight[turnedBlockLength], belowLeft[turnedBlockLength],
      belowRight[turnedBlockLength];
};

/// `fromCentre` is the distance of the first destination pixel from the centre of rotation.
BL_ROW_KERNEL void findNeighbours(const SamplingLine& line, int fromCentre, Neighbours& n) {
  for (int i = 0; i < turnedBlockLength; ++i) {
    const float across = float(fromCentre + i);
    const int u = int(across * line.cosine + line.columnStart + 0.5f);
    const int v = int(line.rowStart - across * line.sine + 0.5f);
    const int column = line.centre.x + (u >> 4), row = line.centre.y + (v >> 4);
    n.left[i] = std::min(std::max(column, 0), line.lastColumn);
    n.right[i] = std::min(std::max(column + 1, 0), line.lastColumn);
    n.above[i] = std::min(std::max(row, 0), line.lastRow);
    n.below[i] = std::min(std::max(row + 1, 0), line.lastRow);
    const int right = u & 15, below = v & 15;
    n.aboveLeft[i] = (16 - right) * (16 - below);
    n.aboveRight[i] = right * (16 - below);
    n.belowLeft[i] = (16 - right) * below;
    n.belowRight[i] = right * below;
  }
}

/// Rows of samples with the way from pixel to pixel and from channel to channel.
template <class Sample>
struct Samples {
  Sample* data;
  std::ptrdiff_t row, pixel, channel;

  Samples(ImageView<Sample> view, SampleLayout layout)
      : data(view.data), row(view.stride), pixel(view.channels), channel(1) {
    if (layout == SampleLayout::linePlanar) {
      pixel = 1;
      channel = view.width;
    }
  }
  Samples from(std::ptrdiff_t offset) const {
    Samples moved = *this;
    moved.data += offset;
    return moved;
  }
};

template <int channels, class Sample>
BL_ROW_KERNEL void interpolate(const Samples<const Sample>& source, const Neighbours& n,
                               const Samples<Sample>& out, int length) {
  for (int i = 0; i < length; ++i) {
    const Sample* above = source.data + n.above[i] * source.row;
    const Sample* below = source.data + n.below[i] * source.row;
    const std::ptrdiff_t left = n.left[i] * source.pixel, right = n.right[i] * source.pixel;
    for (int channel = 0; channel < channels; ++channel) {
      const std::ptrdiff_t shift = channel * source.channel;
      const int sum = n.aboveLeft[i] * above[left + shift] + n.aboveRight[i] * above[right + shift] +
                      n.belowLeft[i] * below[left + shift] + n.belowRight[i] * below[right + shift];
      out.data[i * out.pixel + channel * out.channel] = Sample((sum + 128) >> 8);
    }
  }
}

template <class Sample>
void copyNearest(const Samples<const Sample>& source, const Neighbours& n, const Samples<Sample>& out,
                 int length) {
  for (int i = 0; i < length; ++i) {
    out.data[i * out.pixel] = source.data[n.above[i] * source.row + n.left[i] * source.pixel];
  }
}

template <class Sample>
void fillBlock(const Samples<const Sample>& source, const Neighbours& neighbours, const Samples<Sample>& out,
               int length, int channels, int interpolatedChannels) {
  if (interpolatedChannels == 3) {
    interpolate<3>(source, neighbours, out, length);
  } else {
    for (int channel = 0; channel < interpolatedChannels; ++channel) {
      interpolate<1>(source.from(channel * source.channel), neighbours, out.from(channel * out.channel),
                     length);
    }
  }
  for (int channel = interpolatedChannels; channel < channels; ++channel) {
    copyNearest(source.from(channel * source.channel), neighbours, out.from(channel * out.channel), length);
  }
}

}  // namespace

template <class Sample>
void resampleRotated(SourceView<Sample> source, ImageView<Sample> destination, const RotatedBlock& block,
                     SampleLayout layout) {
  if (source.rows <= 0 || source.width <= 0) return;
  const auto [left, right] = std::minmax(block.target.left, block.target.right);
  const auto [top, bottom] = std::minmax(block.target.top, block.target.bottom);
  const Point origin = block.destinationOrigin;
  const Rect target =
      clipRectTo({left, top, right, bottom},
                 {origin.x, origin.y, origin.x + destination.width, origin.y + destination.rows});
  const Samples<const Sample> from(source, layout);
  const Samples<Sample> to(destination, layout);
  const int interpolated = block.interpolatedChannels < 0 ? destination.channels : block.interpolatedChannels;
  const Point sourceCentre{block.centre.x + block.offset.x - block.sourceOrigin.x,
                           block.centre.y + block.offset.y - block.sourceOrigin.y};
  const float cosine = 16 * std::cos(block.radians), sine = 16 * std::sin(block.radians);

  parallelRows(rectHeight(target), [&](int index) {
    const int y = target.top + index;
    const float down = float(y - block.centre.y);
    const SamplingLine line{cosine,
                            sine / block.pixelHeight,
                            down * sine * block.pixelHeight,
                            down * cosine,
                            sourceCentre,
                            source.width - 1,
                            source.rows - 1};
    Neighbours neighbours;
    for (int x = target.left; x < target.right; x += turnedBlockLength) {
      findNeighbours(line, x - block.centre.x, neighbours);
      fillBlock(from, neighbours, to.from((y - origin.y) * to.row + (x - origin.x) * to.pixel),
                std::min(turnedBlockLength, target.right - x), destination.channels, interpolated);
    }
  });
}

template void resampleRotated(SourceView<std::uint8_t>, ImageView<std::uint8_t>, const RotatedBlock&,
                              SampleLayout);
template void resampleRotated(SourceView<std::uint16_t>, ImageView<std::uint16_t>, const RotatedBlock&,
                              SampleLayout);

Point rotatePointAround(Point point, Point centre, Point offset, float radians, float pixelHeight) {
  const float dx = float(point.x - centre.x), dy = float(point.y - centre.y);
  const float cosine = std::cos(radians), sine = std::sin(radians);
  return {centre.x + offset.x + int(dx * cosine + dy * sine * pixelHeight + 0.5f),
          centre.y + offset.y + int(-dx * sine / pixelHeight + dy * cosine + 0.5f)};
}
