/*
 * Brightens dark pixels in two passes. The first reads all rows into a scratch picture while an
 * `EnvelopeGrid` gathers the local extremes; the second runs as the returned rows are read,
 * fetching each band from the scratch picture and changing it in place. A pixel is stretched
 * within its envelope, multiplied by a gain and blended with its old value. The second pass can't
 * begin earlier, because the envelope at a row also depends on cells below it.
 */
#include "sharpen/contrast/adaptive_contrast.h"

#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "imaging/scratch_picture.h"
#include "platform/string_table.h"
#include "sharpen/contrast/envelope_grid.h"

namespace {

constexpr float stretchShare = 0.1f, targetGain = 1.5f;

/// What happens to one pixel. Each step leaves whole sample values.
template <class Sample>
class ShadowLift {
 public:
  // A strength of 50 gives the factor 1, and 100 doubles the lift. A `shadowWidth` of 25 ends the
  // shadows at 63.75 in 8 bits; 0 counts as 1, which avoids a division by zero.
  explicit ShadowLift(const ContrastSettings& settings)
      : perShadowWidth_(100 / (float(std::max(settings.shadowWidth, 1)) * full)),
        strength_(float(settings.strength) / 50),
        greying_(float(100 - std::max(settings.saturation, 1)) / 100) {}

  /// Spreads a sample between the darkest and the brightest ones around it.
  static float stretchToLocalEnvelope(float value, float lowest, float highest) {
    // The margin keeps `upper` above `lower` in flat areas, where the division would fail
    // otherwise. A flat 20 in 8 bits lies between 10 and 30, would spread to 127.5 and moves a
    // tenth of the way there: 30.75, cut to 30.
    const float lower = std::max(whole(lowest) - margin, 0.0f),
                upper = std::min(whole(highest) + margin, full);
    return whole(value + stretchShare * ((value - lower) * (full / (upper - lower)) - value));
  }

  /// The factor that takes a pixel of this luminance towards its target, at constant hue.
  float gain(float luminance) const {
    const float level = whole(luminance);
    // The divisor is at least 1 for the sake of black. For 30 in 8 bits with the default settings
    // the target is 45, the ratio 1.5 and the weight 0.606, so the gain is 1.303.
    const float toTarget = whole(targetGain * level) / std::max(luminance, 1.0f);
    return 1 + (toTarget - 1) * shadowWeight(level * perShadowWidth_) * strength_;
  }

  float towardsGrey(float value, float grey) const { return whole(value + (grey - value) * greying_); }

  /// Tells how much of the lifted pixel shows, by the luminance that it had at first.
  float share(float luminance) const {
    // In 8 bits the blend ends 1 % further up than the gain does, at about 64.4 instead of 63.75
    // for a width of 25.
    return shadowWeight(whole(luminance) * perShadowWidth_ / (isDeep ? 1 : 1.01f));
  }

  /// Limited as a whole number, or the compiler wouldn't vectorise the rows.
  static float whole(float value) { return float(std::min(std::max(int(value), 0), int(full))); }

 private:
  static constexpr bool isDeep = sizeof(Sample) == 2;
  static constexpr float full = std::numeric_limits<Sample>::max(), margin = isDeep ? 2560 : 10;

  static float shadowWeight(float share) {
    // Without the limit the square would rise again beyond the shadows and change the lights.
    const float rest = std::max(1 - share * share, 0.0f);
    return rest * rest;
  }

  float perShadowWidth_, strength_, greying_;
};

/// Exact for neutral pixels.
float luminanceOf(float red, float green, float blue) {
  return green + 0.299f * (red - green) + 0.114f * (blue - green);
}

template <class Sample>
Sample blend(float from, float to, float share) {
  // A share of 0 gives `from` back unchanged, which keeps the tones beyond the shadows as they
  // were.
  return Sample(int(from + (to - from) * share));
}

template <class Sample>
[[gnu::flatten]] BL_ROW_KERNEL void liftGreyRow(ShadowLift<Sample> lift, Sample* __restrict row,
                                                const float* envelope, int width) {
  for (int x = 0; x < width; ++x) {
    const float value = row[x];
    const float stretched = lift.stretchToLocalEnvelope(value, envelope[x], envelope[width + x]);
    row[x] = blend<Sample>(value, lift.whole(stretched * lift.gain(stretched)), lift.share(value));
  }
}

template <class Sample>
[[gnu::flatten]] BL_ROW_KERNEL void liftColorRow(ShadowLift<Sample> lift, Sample* __restrict reds,
                                                 Sample* __restrict greens, Sample* __restrict blues,
                                                 const float* envelope, int width) {
  for (int x = 0; x < width; ++x) {
    const float red = reds[x], green = greens[x], blue = blues[x];
    // All channels share one envelope, since the grid takes its extremes over all of them.
    const float lowest = envelope[x], highest = envelope[width + x];
    const float newRed = lift.stretchToLocalEnvelope(red, lowest, highest);
    const float newGreen = lift.stretchToLocalEnvelope(green, lowest, highest);
    const float newBlue = lift.stretchToLocalEnvelope(blue, lowest, highest);
    const float luminance = luminanceOf(newRed, newGreen, newBlue), gain = lift.gain(luminance);
    const float grey = lift.whole(luminance * gain), share = lift.share(luminanceOf(red, green, blue));
    reds[x] = blend<Sample>(red, lift.towardsGrey(newRed * gain, grey), share);
    greens[x] = blend<Sample>(green, lift.towardsGrey(newGreen * gain, grey), share);
    blues[x] = blend<Sample>(blue, lift.towardsGrey(newBlue * gain, grey), share);
  }
}

template <class Sample>
void liftBand(ImageView<Sample> band, int firstRow, const ScratchPicture& picture, const EnvelopeGrid& grid,
              const ContrastSettings& settings) {
  const ShadowLift<Sample> lift(settings);
  parallelRowGroups(band.rows, 4, [&](int first, int end) {
    std::vector<float> envelope(std::size_t(2 * band.width));
    picture.read(firstRow + first, band.band(first, end - first));
    for (int y = first; y < end; ++y) {
      grid.interpolateRow(firstRow + y, envelope);
      Sample* row = band.row(y).data();
      if (band.channels == 1)
        liftGreyRow(lift, row, envelope.data(), band.width);
      else
        liftColorRow(lift, row, row + band.width, row + 2 * band.width, envelope.data(), band.width);
    }
  });
}

}  // namespace

Rows applyAdaptiveContrast(Rows rows, const ContrastSettings& settings, const Rect& whole,
                           const std::string& scratchFolder, Progress& progress) {
  const RowFormat format = rows->format();
  const ProgressLevel level(progress, {.message = stringText(Text::applyingAdaptiveContrast),
                                       .prefix = format.channels() == 3 ? "RGB" : ""});
  EnvelopeGrid grid(format, whole);
  const auto measure = [&]<class Sample>(ImageView<Sample> band, int firstRow) {
    grid.addBand<Sample>(band, firstRow);
  };
  // This reads the rows to their end, so `measure` has seen every band before `grid` is moved into
  // the callback below.
  auto picture = keepWholePicture(*changeRows(std::move(rows), measure), scratchFolder, progress);
  return makeRows(format, [picture = std::move(picture), grid = std::move(grid), settings](
                              auto band, int firstRow) mutable {
    // `prepareRows` looks up the last row of the band, so it needs at least one.
    if (band.rows == 0) return;
    grid.prepareRows(firstRow, band.rows);
    liftBand(band, firstRow, *picture, grid, settings);
  });
}
