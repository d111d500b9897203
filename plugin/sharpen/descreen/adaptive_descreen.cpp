/*
 * Smooths each pixel with a Gaussian of its own, picked from a bank of 200 by the local contrast
 * and by whether the place is to be smoothed or kept as text. `measure` goes through the whole
 * picture once and stores the contrast as an 8-bit map, along with the text blocks if wanted.
 * `filter` then works band by band, first along the rows, in place, and then down the columns into
 * the result. The choice of kernels down each column carries on from band to band, so the bands
 * must come in order and without gaps.
 */
#include "sharpen/descreen/adaptive_descreen.h"

#include <array>
#include <cmath>
#include <limits>

#include "imaging/row_kernel.h"
#include "platform/geometry.h"
#include "sharpen/descreen/block_grid.h"
#include "sharpen/descreen/contrast_map.h"
#include "sharpen/descreen/descreen_kernel.h"
#include "sharpen/descreen/mirrored_band.h"

namespace {

// The kernels 0 to 99 are for smoothing, 100 to 199 for text.
constexpr int kernelCount = 200, firstTextKernel = 100;
constexpr int usualRadius = 12, largestRadius = 48;
/// Pixels over which the kernel changes from pictures to text and back.
constexpr int rampLength = 20;
constexpr int filteredChunk = 64;

double smoothingCutoff(const AdaptiveDescreening& settings) {
  return settings.cutoff * 1.2 / (settings.adaptation < 20 ? 1.1 : 1);
}

/// Gaussians from the widest to the narrowest.
struct KernelBank {
  explicit KernelBank(const AdaptiveDescreening& settings)
      : radius(int(std::clamp<double>(std::round(2 * settings.period), usualRadius, largestRadius))),
        weights(std::size_t((radius + 1) * kernelCount)) {
    // An adaptation of 10 or less gives a spread of 1, which makes `upper` and `lower` equal and
    // the first hundred kernels alike. At 40 the spread is 2, so `upper` is twice the basic cutoff
    // and `lower` 0.71 of it.
    const double spread = std::sqrt(std::max(settings.adaptation / 10.0, 1.0));
    const double upper = smoothingCutoff(settings) * spread,
                 lower = smoothingCutoff(settings) / std::sqrt(spread);
    double cutoff = lower, step = 2 * (upper - lower) / firstTextKernel;
    for (int index = 0; index < kernelCount; ++index, step /= 1.03) {
      // The first hundred steps shrink by the factor 1.03 and climb about 0.65 of the way from
      // `lower` to `upper`; the others are even and add 3 * upper - lower in all.
      cutoff += index < firstTextKernel ? step : (3 * upper - lower) / (kernelCount - firstTextKernel);
      // A coarse screen needs more taps of the same curve, lest it leak through where they end.
      const auto taps = gaussianKernel(cutoff * (radius + 0.5) / (usualRadius + 0.5), 2 * radius + 1);
      for (int distance = 0; distance <= radius; ++distance)
        weights[distance * kernelCount + index] = float(taps[radius + distance]);
    }
  }

  int radius;
  std::vector<float> weights;  ///< for each distance from the middle, those of all kernels
};

/// Chooses the kernels along one row or down one column.
class KernelChoice {
 public:
  static constexpr int nothingAhead = -1;

  /// `ahead` is the contrast where a ramp would end.
  int next(bool smooths, int contrast, int ahead, int highestSmoothing) {
    // Needs one call per pixel, in order. The run of the other kind is set back to 0, so that a
    // change of kind begins a ramp from the index in use. Both runs start out complete, so the
    // very first pixel takes its contrast at once.
    Run& run = smooths ? smoothing_ : text_;
    (smooths ? text_ : smoothing_).length = 0;
    const int offset = smooths ? 0 : firstTextKernel;
    if (run.length >= rampLength) {
      index_ = contrast + offset;
    } else {
      // Going from kernel 40 to text with a contrast of 30 ahead aims at 130: the step is 90 / 20
      // = 4, so the ramp ends at 120, and the next pixel goes by its own contrast.
      if (run.length++ == 0 && ahead != nothingAhead) run.step = (ahead + offset - index_) / rampLength;
      index_ = std::max(index_ + run.step, smooths ? 1 : 0);
    }
    // The contrast may lead past the bank: 120 in text would be 220 and becomes 199.
    return index_ = std::min(index_, smooths ? highestSmoothing : kernelCount - 1);
  }

 private:
  struct Run {
    int length = rampLength, step = 0;
  };
  Run smoothing_, text_;
  int index_ = 1;
};

/// Filters one pixel for each of `kernels` in all channels, from `left` on in the one row of `from` and `to`.
/// The neighbours of a sample lie `step` apart.
template <class Sample>
BL_ROW_KERNEL void filterPixels(const KernelBank& bank, std::span<const int> kernels, ImageView<Sample> from,
                                std::ptrdiff_t step, ImageView<Sample> to, int left) {
  const int count = int(kernels.size());
  // There is room for one chunk in three channels, so `kernels` may hold at most `filteredChunk`
  // entries.
  std::array<std::array<float, filteredChunk>, 3> sums{};
  std::array<float, filteredChunk> weights;
  for (int distance = 0; distance <= bank.radius; ++distance) {
    const float* all = &bank.weights[distance * kernelCount];
    // At distance 0 both neighbours are the middle sample itself, which would count twice.
    const float share = distance == 0 ? 0.5f : 1;
    for (int x = 0; x < count; ++x) weights[x] = share * all[kernels[x]];
    for (int channel = 0; channel < to.channels; ++channel) {
      const Sample* middle = from.data + channel * from.width + left;
      const Sample *before = middle - distance * step, *behind = middle + distance * step;
      float* sum = sums[channel].data();
      for (int x = 0; x < count; ++x) sum[x] += weights[x] * float(before[x] + behind[x]);
    }
  }
  for (int channel = 0; channel < to.channels; ++channel) {
    Sample* out = to.data + channel * to.width + left;
    const float* sum = sums[channel].data();
    for (int x = 0; x < count; ++x) out[x] = Sample(int(sum[x] + 0.5f));
  }
}

template <class Sample>
class AdaptiveFilter {
 public:
  // `format_` and `map_` use the member `picture_`, as the parameter is already moved from, so
  // `picture_` has to be declared before them.
  AdaptiveFilter(std::shared_ptr<const ScratchPicture> picture, const AdaptiveDescreening& settings)
      : picture_(std::move(picture)),
        format_(picture_->format()),
        map_({format_.width, format_.height, PixelColor::grey, 8}, picture_->folder()),
        blocks_(format_.width, format_.height, settings.sensitivity),
        bank_(settings),
        columns_(std::size_t(format_.width)) {}

  void measure(const AdaptiveDescreening& settings, Progress& progress) {
    ContrastMeter meter(smoothingCutoff(settings), settings.period, format_.channels());
    // A multiple of the block step, so that every band starts on one. The overlap is measured too,
    // for `scoreBlocks`, but only the band's own `rows` go into the map.
    const int bandRows = (format_.bandRows() / BlockGrid::blockStep + 1) * BlockGrid::blockStep;
    for (int first = 0; first < format_.height; first += bandRows) {
      progress.report(first, format_.height);
      const int rest = format_.height - first;
      const int rows = std::min(bandRows, rest), withOverlap = std::min(bandRows + BlockGrid::overlap, rest);
      const auto band = source_.read(*picture_, first, withOverlap, meter.margin());
      const auto map = contrast_.view(withOverlap, format_.width, 1);
      meter.measure<Sample>(band, map);
      map_.write(first, map.band(0, rows));
      if (settings.keepsText)
        blocks_.scoreBlocks<Sample>(band.band(meter.margin(), withOverlap), map, first, rows);
    }
    if (settings.keepsText) blocks_.markTextBlocks();
  }

  /// Bands follow one another from the top.
  void filter(ImageView<Sample> band, int firstRow) {
    // The row pass needs the map for `radius` rows above and below the band, the column pass for
    // `rampLength` rows below it.
    const int radius = bank_.radius, mapMargin = std::max(radius, rampLength);
    const auto source = source_.read(*picture_, firstRow, band.rows, radius);
    const auto map = contrast_.read(map_, firstRow, band.rows, mapMargin);
    // The rows of the margin are filtered as well, since the column pass reads them.
    parallelRows(source.rows, [&](int row) {
      filterRow(source.band(row, 1), map.row(row + mapMargin - radius),
                mirroredIndex(firstRow - radius + row, format_.height));
    });
    // Each strip touches only its own entries of `columns_`, so the strips can run in parallel. A
    // width of 130 gives strips of 64, 64 and 2.
    parallelRows((band.width + filteredChunk - 1) / filteredChunk, [&](int strip) {
      filterColumns(source, map.band(mapMargin, map.rows - mapMargin), band,
                    {strip * filteredChunk, firstRow});
    });
  }

 private:
  /// Filters the row in place.
  void filterRow(ImageView<Sample> row, std::span<const std::uint8_t> contrast, int y) const {
    // The neighbours must still be unfiltered, so they come from a copy while the results go into
    // `row`.
    Image<Sample> padded(1, row.width + 2 * bank_.radius, row.channels);
    for (int channel = 0; channel < row.channels; ++channel)
      padPlane<Sample>(row.plane(0, channel), bank_.radius, padded.view().plane(0, channel).data());
    ImageView<Sample> from = padded.view();
    from.data += bank_.radius;

    // Each row starts afresh, which keeps the rows independent of one another.
    KernelChoice choice;
    std::array<int, filteredChunk> kernels;
    for (int left = 0; left < row.width; left += filteredChunk) {
      const int count = std::min(filteredChunk, row.width - left);
      for (int x = left; x < left + count; ++x) {
        const int ahead = x + rampLength < row.width ? contrast[x + rampLength] : KernelChoice::nothingAhead;
        kernels[x - left] = choice.next(blocks_.wantsSmoothing(y, x), contrast[x], ahead, kernelCount - 1);
      }
      filterPixels(bank_, std::span(kernels).first(count), from, 1, row, left);
    }
  }

  /// One strip of `band`, whose top left pixel is `corner` in the picture. `map` begins with the band.
  void filterColumns(ImageView<Sample> source, ImageView<std::uint8_t> map, ImageView<Sample> band,
                     Point corner) {
    const int count = std::min(filteredChunk, band.width - corner.x);
    std::array<int, filteredChunk> kernels;
    for (int row = 0; row < band.rows; ++row) {
      const int y = corner.y + row;
      const auto contrast = map.row(row), below = map.row(row + rampLength);
      for (int x = corner.x; x < corner.x + count; ++x) {
        const int ahead = y + rampLength < format_.height ? below[x] : KernelChoice::nothingAhead;
        // Smoothing stops at kernel 99 here, while the row pass lets it go up to 199.
        kernels[x - corner.x] =
            columns_[x].next(blocks_.wantsSmoothing(y, x), contrast[x], ahead, firstTextKernel - 1);
      }
      filterPixels(bank_, std::span(kernels).first(count), source.band(row + bank_.radius, 1), source.stride,
                   band.band(row, 1), corner.x);
    }
  }

  std::shared_ptr<const ScratchPicture> picture_;
  RowFormat format_;
  ScratchPicture map_;
  BlockGrid blocks_;
  KernelBank bank_;
  std::vector<KernelChoice> columns_;
  MirroredBandBuffer<Sample> source_;
  MirroredBandBuffer<std::uint8_t> contrast_;
};

}  // namespace

Rows descreenAdaptively(std::shared_ptr<const ScratchPicture> picture, const AdaptiveDescreening& settings,
                        Progress& progress) {
  const RowFormat format = picture->format();
  return withSampleType(format, [&]<class Sample>(Sample) {
    auto filter = std::make_unique<AdaptiveFilter<Sample>>(std::move(picture), settings);
    filter->measure(settings, progress);
    return makeRows(format, [filter = std::move(filter)](auto band, int firstRow) {
      // The callback has to compile for other kinds of bands too, which `filter` doesn't take.
      if constexpr (std::is_same_v<decltype(band), ImageView<Sample>>) filter->filter(band, firstRow);
    });
  });
}
