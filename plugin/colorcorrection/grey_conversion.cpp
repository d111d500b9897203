/*
 * Turns line-planar colour rows into grey and looks after the settings for it. A `GreyConversion`
 * settles on one way when it is built: weighted channels, a sector correction followed by the
 * mean, or the mean alone. Single colours and whole pictures both go through `reduceRow`, so a
 * sampled value agrees with the converted picture. Settings from a store or a preset pass
 * `repairGreyConversionSettings` before use, whereas saving writes them as they are.
 */
#include "colorcorrection/grey_conversion.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "colorcorrection/sector_grid.h"
#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"

namespace {

constexpr std::int32_t currentSettingsId = 0;

bool haveSameValues(const GreyConversionSettings& a, const GreyConversionSettings& b, GreyMode mode) {
  switch (mode) {
    case GreyMode::weights:
      return a.weights == b.weights;
    case GreyMode::sixSectors:
      return a.sixSectorValues == b.sixSectorValues;
    case GreyMode::twelveSectors:
      return a.twelveSectorValues == b.twelveSectorValues;
  }
  // A mode read from a file may be none of the three, and then matches nothing.
  return false;
}

// The added 1 rounds to the nearest level: a sum of 61 gives 20, one of 62 gives 21. Three 16-bit
// samples can exceed 16 bits, hence the sum in 32.
template <class Sample>
BL_ROW_KERNEL void averageChannels(const Sample* rgb, std::size_t width, Sample* grey) {
  for (std::size_t i = 0; i < width; ++i)
    grey[i] = Sample((std::uint32_t(rgb[i]) + rgb[width + i] + rgb[2 * width + i] + 1) / 3);
}

template <class Sample>
BL_ROW_KERNEL void weighChannels(const Sample* rgb, std::size_t width, const std::array<double, 3>& weights,
                                 Sample* grey) {
  constexpr double full = std::numeric_limits<Sample>::max();
  constexpr double tiny = 1e-6;  // decimal weights aren't exact in binary, which must not cost greys a level
  const auto [red, green, blue] = weights;
  for (std::size_t i = 0; i < width; ++i) {
    // The conversion to int cuts off the fraction, so without `tiny` a 99.9999999 that stands for
    // 100 would become 99.
    const double value = rgb[i] * red + rgb[width + i] * green + rgb[2 * width + i] * blue + tiny;
    grey[i] = Sample(int(std::min(value, full)));
  }
}

}  // namespace

GreyConversion::GreyConversion(const GreyConversionSettings& settings) {
  // A mode outside the three sets neither member, which leaves the mean.
  switch (settings.mode) {
    case GreyMode::weights:
      weights_ = settings.weights;
      break;
    case GreyMode::sixSectors:
      correction_.emplace(settings.sixSectorValues);
      break;
    case GreyMode::twelveSectors:
      correction_.emplace(settings.twelveSectorValues);
      break;
  }
  // A correction that changes nothing is dropped, so that `isGreyConversionActive` answers false
  // for it. Weights count as active even when they are equal.
  if (correction_ && !correction_->isActive()) correction_.reset();
}

// At most one of the members is set, so corrected colours are averaged and never weighed. The
// length of `grey` is taken as the width of a channel; `rgb` must hold three times as many
// samples.
template <class Sample>
void GreyConversion::reduceRow(std::span<Sample> rgb, std::span<Sample> grey) const {
  if (correction_) correction_->correctRow(rgb);
  if (weights_)
    weighChannels(rgb.data(), grey.size(), *weights_, grey.data());
  else
    averageChannels(rgb.data(), grey.size(), grey.data());
}

template <class Sample>
Sample GreyConversion::greyValueOfRgb(Sample red, Sample green, Sample blue) const {
  // Three samples are a line-planar row that is one pixel wide.
  std::array<Sample, 3> color{red, green, blue};
  Sample grey = 0;
  reduceRow<Sample>(color, std::span(&grey, 1));
  return grey;
}

template <class Sample>
void GreyConversion::convertToGrey(SourceView<Sample> rgb, ImageView<Sample> grey) const {
  parallelRows(rgb.rows, [&](int y) {
    const auto row = rgb.row(y);
    // The correction works in place, and the source is const, so each row is changed in a copy of
    // its own. That also lets `grey` overlap the source.
    std::vector<Sample> colors(row.begin(), row.end());
    reduceRow<Sample>(colors, grey.row(y));
  });
}

// The templates are defined here, so other files can link only to these two sample types.
template std::uint8_t GreyConversion::greyValueOfRgb(std::uint8_t, std::uint8_t, std::uint8_t) const;
template std::uint16_t GreyConversion::greyValueOfRgb(std::uint16_t, std::uint16_t, std::uint16_t) const;
template void GreyConversion::convertToGrey(ImageView<const std::uint8_t>, ImageView<std::uint8_t>) const;
template void GreyConversion::convertToGrey(ImageView<const std::uint16_t>, ImageView<std::uint16_t>) const;

void repairGreyConversionSettings(GreyConversionSettings& settings) {
  const auto& [red, green, blue] = settings.weights;
  // NaN fails both comparisons, so it brings back the default weights too.
  const auto isPart = [](double weight) { return weight >= 0 && weight <= 1; };
  // Weights in hundredths don't always add up to 1 exactly.
  if (!std::ranges::all_of(settings.weights, isPart) || std::abs(red + green + blue - 1) > 1e-6)
    settings.weights = GreyConversionSettings().weights;
  const auto limit = [](std::int16_t percent) { return std::clamp<std::int16_t>(percent, -999, 999); };
  std::ranges::transform(settings.sixSectorValues, settings.sixSectorValues.begin(), limit);
  std::ranges::transform(settings.twelveSectorValues, settings.twelveSectorValues.begin(), limit);
}

GreyConversionSettings loadGreyConversionSettings(const TaggedRecordFile& store) {
  GreyConversionSettings settings;
  if (store.readRecord(greyConversionType, currentSettingsId, settings))
    repairGreyConversionSettings(settings);
  return settings;
}

GreyConversionSettings loadGreyConversionSettings(const TaggedRecordFile& picture,
                                                  const TaggedRecordFile& appStore) {
  // The presence of a record decides, not whether it can be read.
  const bool isOwn = picture.getRecordSize(greyConversionType, currentSettingsId).has_value();
  return loadGreyConversionSettings(isOwn ? picture : appStore);
}

bool saveGreyConversionSettings(TaggedRecordFile& store, const GreyConversionSettings& settings) {
  GreyConversionSettings stored = settings;
  // Worked out afresh, whatever `settings.active` says.
  stored.active = GreyConversion(settings).isGreyConversionActive();
  return store.writeRecord(greyConversionType, currentSettingsId, stored, "GrayLightness-Defaults");
}

// On failure `settings` stays untouched. Otherwise only the three sets of values change.
bool takeGreyPreset(const RecordBytes& record, GreyConversionSettings& settings) {
  auto preset = recordFromBytes<GreyConversionSettings>(record);
  if (!preset) return false;
  repairGreyConversionSettings(*preset);
  settings.weights = preset->weights;
  settings.sixSectorValues = preset->sixSectorValues;
  settings.twelveSectorValues = preset->twelveSectorValues;
  return true;
}

// The preset is repaired before it is compared, and values of the other modes may differ.
bool matchesGreyPreset(const RecordBytes& record, const GreyConversionSettings& settings) {
  GreyConversionSettings preset;
  return takeGreyPreset(record, preset) && haveSameValues(preset, settings, settings.mode);
}

// Border 0 sets red and keeps blue, border 1 sets blue and keeps red; green takes the rest. With
// 0.84, 0.05, 0.11 and border 1 at place 1, `moved` is raised from 0 to 5, `other` is 84 and green
// gets 11. Counting in whole hundredths keeps rounding errors from piling up.
void moveGreyWeightBorder(std::array<double, 3>& weights, int border, double place) {
  constexpr int least = 5, whole = 100;
  const auto percent = [](double share) { return int(std::lround(share * whole)); };
  // At most 90, so that the upper limit of the clamp below, 95 - `other`, can't fall under its
  // lower limit of 5.
  const int other = std::min(percent(weights[border == 0 ? 2 : 0]), whole - 2 * least);
  const int moved = std::clamp(percent(border == 0 ? place : 1 - place), least, whole - least - other);
  weights = {moved / 100.0, (whole - moved - other) / 100.0, other / 100.0};
  // The line above puts the moved weight first, but for border 1 that is blue.
  if (border != 0) std::swap(weights[0], weights[2]);
}

// Each colour has a row of six cells, and a lightness step moves two of them together: `color % 3`
// and the one three places on. The first stands for both. For magenta, 4, these are cells 25 and
// 28.
int greyBrightness(const GreyConversionSettings& settings, int color) {
  return settings.sixSectorValues.at(6 * color + color % 3);
}

void stepGreyBrightness(GreyConversionSettings& settings, int color, int step) {
  const auto cells = std::span(settings.sixSectorValues).subspan(6 * color, 6);
  SectorValues values;
  std::ranges::copy(cells, values.begin());
  stepSector(values, channelHues.at(color), SectorChange::lightness, step);
  std::ranges::copy(values, cells.begin());
}
