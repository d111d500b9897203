/*
 * Prepares tables that carry 16-bit samples through gamma, colour conversion and tone, and applies
 * them to line-planar rows. Colour rows go through convertColorRows16 first and applyToneTables
 * second, since the tone tables may contain the way back from the gamma. They do so if gamma
 * tables exist without inverse ones; with inverse ones, convertColorRows16 undoes the gamma
 * itself. The constructor without a frame makes no tone tables and so serves convertColorRows16
 * alone.
 */
#include "colormanagement/color_conversion.h"

#include <algorithm>
#include <cassert>
#include <span>

#include "colormanagement/pixel_rows.h"
#include "tonal/lookup_table.h"

namespace {

constexpr int levels = 65536;

/// The table that takes a channel of the source to the gamma that its conversion expects.
std::vector<std::uint16_t> encodingTable(int channel, const ToneConditions& tone) {
  if (tone.calibrated) return buildComposedGammaTable(levels, channel, tone);
  std::vector<std::uint16_t> own(levels);
  // Channels count from 1 here but from 0 in `transferTable`. If that gives false, the plain gamma
  // is used.
  if (!tone.negative && tone.transferTable && tone.transferTable(own, channel - 1)) return own;
  return tone.gamma.table(levels);
}

/// The way back from the gamma.
std::vector<std::uint16_t> decodingTable(const ToneGamma& gamma, bool limitSlope) {
  // There is no formula that undoes the gentle start near black.
  if (limitSlope && gamma.value() > 1) return invertTable16(gamma.table(levels));
  return buildGammaTable(levels, levels, 1 / gamma.value());
}

/// Makes tone tables for samples that went through the gamma tables, one for each channel.
template <class Sample>
void putBehind(std::span<const std::vector<std::uint16_t>> gammaTables,
               std::span<std::vector<Sample>> toneTables) {
  for (std::size_t i = 0; i < toneTables.size(); ++i)
    toneTables[i] = composeWithInverse<Sample, std::uint16_t>(toneTables[i], gammaTables[i]);
}

// `value` must lie from 0 to 1. A value of 0.5 falls on 32767.5 and gives the rounded mean of
// entries 32767 and 32768; at 1 the upper entry is held at the last.
std::uint16_t interpolate(const std::vector<std::uint16_t>& table, double value) {
  const double place = value * (levels - 1);
  const auto below = std::size_t(place), above = std::min(below + 1, table.size() - 1);
  return std::uint16_t(table[below] + (place - double(below)) * (table[above] - table[below]) + 0.5);
}

/// Sends each channel of line-planar rows through its table of 65,536 values; in place for 16 bits.
template <class Sample>
void applyChannelTables(std::span<const std::vector<Sample>> tables, SourceView<std::uint16_t> source,
                        ImageView<Sample> destination) {
  assert(std::ssize(tables) == source.channels && source.channels == destination.channels);
  parallelRows(source.rows, [&](int y) {
    for (int channel = 0; channel < source.channels; ++channel) {
      const Sample* table = tables[std::size_t(channel)].data();
      std::ranges::transform(source.plane(y, channel), destination.plane(y, channel).begin(),
                             [=](std::uint16_t sample) { return table[sample]; });
    }
  });
}

ToneConditions conditionsOf(const ColorConversionSettings& settings) {
  ToneConditions tone = settings.tone;
  tone.gamma = ToneGamma(settings.activeGamma / settings.sourceGamma, settings.limitGammaSlope);
  // Calibration enters only a copy made in buildGammaTables, so the tone curves are built without
  // it.
  tone.calibrated = false;
  return tone;
}

}  // namespace

ColorConversion::ColorConversion(const FrameSettings& frame, const ColorConversionSettings& settings) {
  const bool isGrey = frame.colorMode == FrameColorMode::oneChannel;
  const ToneConditions tone = conditionsOf(settings);
  if (!isGrey) buildGammaTables(settings, tone);

  const int firstChannel = isGrey ? 0 : 1, channels = isGrey ? 1 : 3;
  // Sized before the parallel loop, so that each task writes an element of its own. The set for
  // the other depth stays empty.
  frame.bitDepth == 16 ? toneTables16_.resize(channels) : toneTables8_.resize(channels);
  parallelRows(channels, [&](int i) {
    if (frame.bitDepth == 16)
      toneTables16_[i] = buildToneCurve16(firstChannel + i, frame, tone);
    else
      toneTables8_[i] = buildToneCurve8(firstChannel + i, frame, tone);
  });
  // Samples will arrive with the gamma still on them, so the tone tables take it off in the same
  // lookup.
  if (!gammaTables_.empty() && inverseGammaTables_.empty()) {
    putBehind<std::uint8_t>(gammaTables_, toneTables8_);
    putBehind<std::uint16_t>(gammaTables_, toneTables16_);
  }
}

ColorConversion::ColorConversion(const ColorConversionSettings& settings) {
  buildGammaTables(settings, conditionsOf(settings));
}

void ColorConversion::buildGammaTables(const ColorConversionSettings& settings, const ToneConditions& tone) {
  transform_ = settings.transform;
  calibration_ = settings.calibration;
  const bool changesGamma = tone.gamma.value() != 1 || tone.transferTable;
  // A transform alone needs tables only if the gamma changes; a calibration needs them in any
  // case.
  if (!calibration_ && !(transform_ && changesGamma)) return;

  ToneConditions encoding = tone;
  if (calibration_) {
    encoding.calibrated = true;
    // The lambda refers to this object and to `settings`, so it may be called only while both
    // live.
    encoding.greyStepCurvePoints = [&](int count, int range, int color) {
      return greyStepCurvePoints(*calibration_, count, range, color, settings.limitGammaSlope);
    };
  }
  for (int channel = 1; channel <= 3; ++channel) gammaTables_.push_back(encodingTable(channel, encoding));
  // convertByCalibration uses these tables without a check, so a calibration must have them. One
  // decoding table serves all three channels.
  if (settings.keepSourceGamma || calibration_)
    inverseGammaTables_.assign(3, decodingTable(tone.gamma, settings.limitGammaSlope));
}

void ColorConversion::convertColorRows16(ImageView<std::uint16_t> rows) const {
  if (!transform_ && !calibration_) return;
  if (!gammaTables_.empty()) applyChannelTables<std::uint16_t>(gammaTables_, rows, rows);
  if (calibration_) {
    // This applies the inverse gamma itself, so the last step of this method must not follow it.
    convertByCalibration(rows);
    return;
  }
  transform_->convert(rows, SampleLayout::linePlanar);
  // A single channel comes back in the first plane; the others get copies before the inverse
  // tables, which expect three planes.
  if (transform_->destinationChannels() == 1) {
    parallelRows(rows.rows, [&](int y) {
      const auto grey = rows.plane(y, 0);
      std::ranges::copy(grey, rows.plane(y, 1).begin());
      std::ranges::copy(grey, rows.plane(y, 2).begin());
    });
  }
  if (!inverseGammaTables_.empty()) applyChannelTables<std::uint16_t>(inverseGammaTables_, rows, rows);
}

void ColorConversion::convertByCalibration(ImageView<std::uint16_t> rows) const {
  constexpr double top = levels - 1;
  convertPixels(rows, rows, SampleLayout::linePlanar, [&](const auto& pixel, const auto&) {
    const auto color = calibration_->grid({pixel[0] / top, pixel[1] / top, pixel[2] / top});
    for (std::size_t i = 0; i < 3; ++i) pixel[i] = interpolate(inverseGammaTables_[i], color[i]);
  });
}

template <class Sample>
void ColorConversion::applyToneTables(SourceView<std::uint16_t> source, ImageView<Sample> destination) const {
  // `Sample` must match the bit depth of the frame, because only that set was filled.
  if constexpr (sizeof(Sample) == 1)
    applyChannelTables<Sample>(toneTables8_, source, destination);
  else
    applyChannelTables<Sample>(toneTables16_, source, destination);
}

template void ColorConversion::applyToneTables(SourceView<std::uint16_t>, ImageView<std::uint8_t>) const;
template void ColorConversion::applyToneTables(SourceView<std::uint16_t>, ImageView<std::uint16_t>) const;

std::vector<std::uint16_t> createGammaTable(int inputBits, double gamma, bool limitSlope) {
  const std::vector<std::uint16_t> steps = buildGammaTable(1 << inputBits, levels, gamma, limitSlope);
  std::vector<std::uint16_t> table(levels);
  // With 12 input bits, 16 neighbouring samples share a step: 65520 to 65535 shifted by 4 all give
  // 4095. More than 16 bits would make the shift negative.
  for (std::size_t i = 0; i < table.size(); ++i) table[i] = steps[i >> (16 - inputBits)];
  return table;
}
