#include "imaging/progress_thumbnail.h"

#include <algorithm>
#include <cstdlib>

#include "imaging/resampling/orient_rows.h"

static constexpr int longestRowInBytes = 16'383;

ThumbnailSize computeThumbnailLayout(int imageWidth, int imageHeight, bool turned,
                                     const ThumbnailLimits& limits) {
  auto pixelsAt = [&](int factor) { return std::int64_t(imageWidth / factor) * (imageHeight / factor); };
  auto distanceAt = [&](int factor) { return std::abs(pixelsAt(factor) - limits.pixels); };
  auto fitsAt = [&](int factor) {
    int width = imageWidth / factor, height = imageHeight / factor;
    if (turned) std::swap(width, height);
    return pixelsAt(factor) <= limits.pixels && width <= limits.width && height <= limits.height;
  };

  int factor = 1;
  while (!fitsAt(factor)) ++factor;
  if (factor > 1 && distanceAt(factor - 1) < distanceAt(factor)) --factor;
  return {factor, std::max(1, imageWidth / factor), std::max(1, imageHeight / factor)};
}

/// Calls `take(row, y)` for each row of the band that belongs to row y of the thumbnail. It answers true when
/// there is one.
template <class Take>
static bool forSampledRows(int rowCount, int firstRow, const ThumbnailSize& size, Take take) {
  int first = (firstRow + size.factor - 1) / size.factor;
  int y = first;
  for (; y < size.height && y * size.factor - firstRow < rowCount; ++y) take(y * size.factor - firstRow, y);
  return y > first;
}

/// One channel of a row, for every layout.
template <class Sample>
struct ChannelReader {
  const Sample* first;
  int step;
  bool inverted;

  Sample at(int x) const {
    Sample sample = first[std::ptrdiff_t(x) * step];
    return inverted ? static_cast<Sample>(~sample) : sample;
  }
};

template <class Sample>
static ChannelReader<Sample> channelOf(ImageView<const Sample> band, int row, int channel,
                                       const ThumbnailRows& rows) {
  bool interleaved = rows.layout == SampleLayout::interleaved;
  const Sample* first = band.row(row).data() + (interleaved ? channel : std::ptrdiff_t(channel) * band.width);
  return {first, interleaved ? band.channels : 1, rows.inverted};
}

template <class Sample>
static std::uint8_t highByte(Sample sample) {
  return static_cast<std::uint8_t>(sample >> (8 * (sizeof(Sample) - 1)));
}

ProgressThumbnail::ProgressThumbnail(int imageWidth, int imageHeight, bool turned, int areaWidth,
                                     int areaHeight)
    : size_(computeThumbnailLayout(imageWidth, imageHeight, turned,
                                   {.pixels = 25'000,
                                    .width = std::min(2 * areaWidth, longestRowInBytes / 4),
                                    .height = 2 * areaHeight})),
      picture_(size_.width, size_.height, 32) {
  std::fill_n(picture_.data(), picture_.rowBytes() * picture_.height(), std::uint8_t(0));
}

template <class Sample>
bool ProgressThumbnail::addRows(SourceView<Sample> band, int firstRow, const ThumbnailRows& rows) {
  return forSampledRows(band.rows, firstRow, size_, [&](int row, int y) {
    for (int color = 0; color < 3; ++color) {
      bool isShown = rows.only == ThumbnailRows::Channel::all || static_cast<int>(rows.only) == color + 1;
      ChannelReader<Sample> source = channelOf<Sample>(band, row, band.channels >= 3 ? color : 0, rows);
      for (int x = 0; x < size_.width; ++x) {
        std::uint8_t value = isShown ? highByte(source.at(x * size_.factor)) : 0;
        picture_.pixel(x, y)[color] = rows.curve.empty() ? value : rows.curve[value];
      }
    }
    for (int x = 0; x < size_.width; ++x) picture_.pixel(x, y)[3] = 255;
  });
}

template <class Sample>
ThumbnailCollector<Sample>::ThumbnailCollector(int imageWidth, int imageHeight, int channels, bool turned,
                                               std::int64_t minimum, std::int64_t budget) {
  if (std::int64_t(imageWidth) * imageHeight <= minimum) return;
  int longestRow = longestRowInBytes / (channels * static_cast<int>(sizeof(Sample)));
  size_ = computeThumbnailLayout(
      imageWidth, imageHeight, turned,
      {.pixels = budget, .width = std::min(imageWidth, longestRow), .height = imageHeight});
  if (size_.factor == 1) return;
  thumbnail_ = {size_.width, size_.height, channels, {}};
  thumbnail_.samples.resize(std::size_t(size_.width) * size_.height * channels);
}

template <class Sample>
void ThumbnailCollector<Sample>::addRows(SourceView<Sample> band, int firstRow, const ThumbnailRows& rows) {
  if (thumbnail_.samples.empty()) return;
  ImageView<Sample> target(thumbnail_.samples.data(), size_.height, size_.width, thumbnail_.channels);
  forSampledRows(band.rows, firstRow, size_, [&](int row, int y) {
    for (int channel = 0; channel < target.channels; ++channel) {
      ChannelReader<Sample> source = channelOf<Sample>(band, row, channel, rows);
      for (int x = 0; x < size_.width; ++x) target.pixel(x, y)[channel] = source.at(x * size_.factor);
    }
  });
}

template <class Sample>
std::optional<SampledThumbnail<Sample>> ThumbnailCollector<Sample>::finish(
    const OrientationEntry& orientation) const {
  if (thumbnail_.samples.empty()) return {};
  SampledThumbnail<Sample> result = thumbnail_;
  if (orientation.turn) std::swap(result.width, result.height);
  ImageView<const Sample> source(thumbnail_.samples.data(), thumbnail_.height, thumbnail_.width,
                                 thumbnail_.channels);
  ImageView<Sample> target(result.samples.data(), result.height, result.width, result.channels);
  orientImageRows<Sample>(source, target, orientation, SampleLayout::interleaved);
  return result;
}

template bool ProgressThumbnail::addRows<std::uint8_t>(SourceView<std::uint8_t>, int, const ThumbnailRows&);
template bool ProgressThumbnail::addRows<std::uint16_t>(SourceView<std::uint16_t>, int, const ThumbnailRows&);
template class ThumbnailCollector<std::uint8_t>;
template class ThumbnailCollector<std::uint16_t>;
