#pragma once

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <memory>
#include <utility>

#include "imaging/image.h"
#include "imaging/image_view.h"

/// What the samples of a pixel mean. Files and hosts that want it otherwise convert at their border.
enum class PixelColor {
  lineArt,  ///< one sample of 8 bits, 0 black or 255 white
  grey,
  rgb,
  lab,   ///< L* over the whole range; a* and b* neutral at its middle, 128 or 32,768
  cmyk,  ///< the highest value is full ink
};

struct RowFormat {
  int width = 0, height = 0;
  PixelColor color = PixelColor::rgb;
  int sampleBits = 8;                         ///< 8 or 16
  double xResolution = 72, yResolution = 72;  ///< pixels per inch

  int channels() const {
    return color == PixelColor::cmyk ? 4 : color == PixelColor::rgb || color == PixelColor::lab ? 3 : 1;
  }
  std::int64_t rowBytes() const { return std::int64_t(width) * channels() * (sampleBits / 8); }
  /// A band of so many rows keeps all processors busy and still takes little memory.
  int bandRows() const {
    return int(std::clamp<std::int64_t>((4 << 20) / std::max<std::int64_t>(rowBytes(), 1), 16, 512));
  }

  bool operator==(const RowFormat&) const = default;
};

/// Calls `work(Sample{})` with the sample type of a format: the step from a depth to the one template.
template <class Work>
decltype(auto) withSampleType(const RowFormat& format, Work&& work) {
  return format.sampleBits == 16 ? work(std::uint16_t{}) : work(std::uint8_t{});
}

/// A picture that is taken from top to bottom, once, in bands of any height. Every step of the road is one
/// and pulls from the one before it. The pixels don't depend on the heights of the bands.
class RowSource {
 public:
  explicit RowSource(const RowFormat& format) : format_(format) {}
  virtual ~RowSource() = default;
  RowSource(const RowSource&) = delete;
  RowSource& operator=(const RowSource&) = delete;

  const RowFormat& format() const { return format_; }
  /// The number of the row that comes next; within `produce`, that of its band's first.
  int nextRow() const { return nextRow_; }
  int rowsLeft() const { return format_.height - nextRow_; }

  /// Fills all of `band` with the next rows, line-planar, or throws `WorkFailed` or `WorkCancelled`.
  template <class Sample>
  void read(ImageView<Sample> band) {
    assert(int(sizeof(Sample)) * 8 == format_.sampleBits && band.rows <= rowsLeft());
    assert(band.width == format_.width && band.channels == format_.channels());
    produce(band);
    nextRow_ += band.rows;
  }

 protected:
  /// Only the one for the format's depth is called.
  virtual void produce(ImageView<std::uint8_t> band) = 0;
  virtual void produce(ImageView<std::uint16_t> band) = 0;

 private:
  RowFormat format_;
  int nextRow_ = 0;
};

using Rows = std::unique_ptr<RowSource>;

/// Rows that `fill(band, firstRow)` makes; a generic lambda serves both depths.
template <class Fill>
Rows makeRows(const RowFormat& format, Fill fill) {
  class Filled final : public RowSource {
   public:
    Filled(const RowFormat& rowFormat, Fill filler) : RowSource(rowFormat), fill_(std::move(filler)) {}

   private:
    void produce(ImageView<std::uint8_t> band) override { fill_(band, nextRow()); }
    void produce(ImageView<std::uint16_t> band) override { fill_(band, nextRow()); }
    Fill fill_;
  };
  return std::make_unique<Filled>(format, std::move(fill));
}

/// The rows of `source` after `change(band, firstRow)` has changed them in place.
template <class Change>
Rows changeRows(Rows source, Change change) {
  const RowFormat format = source->format();
  return makeRows(format, [source = std::move(source), change = std::move(change)](auto band, int firstRow) {
    source->read(band);
    change(band, firstRow);
  });
}

/// Takes the rows that are left and shows them to `use(band, firstRow)`, which may change them.
template <class Use>
void forEachBand(RowSource& source, Use&& use) {
  const RowFormat& format = source.format();
  withSampleType(format, [&]<class Sample>(Sample) {
    Image<Sample> buffer(std::min(format.bandRows(), source.rowsLeft()), format.width, format.channels());
    while (source.rowsLeft() > 0) {
      const int firstRow = source.nextRow();
      const auto band = buffer.view().band(0, std::min(buffer.rows(), source.rowsLeft()));
      source.read(band);
      use(band, firstRow);
    }
  });
}

/// All rows that are left, for pictures that fit into memory.
template <class Sample>
Image<Sample> readAllRows(RowSource& source) {
  Image<Sample> image(source.rowsLeft(), source.format().width, source.format().channels());
  source.read(image.view());
  return image;
}

/// The rows of a line-planar picture in memory, which must outlive them.
template <class Sample>
Rows rowsOfImage(ImageView<const Sample> image, PixelColor color, double resolution = 72) {
  const RowFormat format{image.width, image.rows, color, int(sizeof(Sample)) * 8, resolution, resolution};
  return makeRows(format, [image](auto band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) std::ranges::copy(image.row(firstRow + y), band.row(y).begin());
  });
}
