/*
 * Builds the lookup tables that carry a sample through the tone settings of one channel. A tone
 * curve is drawn from seven points, adjusted to the fixpoints, given straight ends and then
 * combined with film or camera curves. A separate source table covers what comes first: the file's
 * own curve, or gamma, calibration and the inversion of a negative. The 16-bit result looks up the
 * source table's values in the tone curve, so both use the same 65,536 levels; the 8-bit one is
 * scaled down from it.
 */
#include "tonal/tone_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/data_error.h"
#include "tonal/curve_block.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/spline.h"

namespace {

using Table = std::vector<std::uint16_t>;

constexpr int fullLevels = 65536;

/// Colour index of a channel for curves that exist only for red, green and blue.
int colorOf(int channel) {
  // The master channel has no colour of its own, so it borrows colour 2, the same as channel 3.
  return channel == 0 ? 2 : channel - 1;
}

/// Draws a line over the entries `first` to `last`; its ends lie at `x0` and `x1`.
void drawLine(Table& table, int first, int last, double x0, double y0, double x1, double y1) {
  // The 0.5 rounds, since the cast cuts. The ends may lie between entries or outside the drawn
  // stretch, but `x0` and `x1` must differ.
  const double top = double(table.size() - 1);
  for (int i = first; i <= last; ++i)
    table[i] = std::uint16_t(std::clamp(y0 + (i - x0) * (y1 - y0) / (x1 - x0) + 0.5, 0.0, top));
}

/// The levels of a tone block on the scale of a table.
struct CurveRange {
  int shadow, highlight, outputMin, outputMax, compressionMin, compressionMax;

  CurveRange(const ChannelCurveBlock& block, int scale)
      : shadow(block.shadow * scale),
        highlight(block.highlight * scale),
        outputMin(block.outputMin * scale),
        outputMax(block.outputMax * scale),
        compressionMin(block.compressionMin * scale),
        compressionMax(block.compressionMax * scale) {}
};

/// Draws the curve of the seven points from entry `first` to `last`, and its end levels beyond them.
void drawPointCurve(Table& table, const ChannelCurveBlock& block, int scale, int first, int last) {
  std::array<int, 7> x{}, y{};
  for (std::size_t i = 0; i < x.size(); ++i) {
    const CurvePoint point = adjustedCurvePoint(int(i), block);
    // Points may meet after edits of several channels. Kept apart by a level, they give the same curve at any
    // scale.
    const int input = i > 0 ? std::max(point.input, x[i - 1] / scale + 1) : point.input;
    // Two inputs of 100 become 100 and 101, or 25700 and 25957 at scale 257. Left equal, they
    // would be parted by the spline by just 1, which is 1/257 of a level there.
    x[i] = input * scale;
    y[i] = point.output * scale;
  }
  const auto begin = table.begin();
  // The points are stretched over the span: with points from 0 to 255, shadow 20 and highlight
  // 220, an input of 128 lands near entry 120.
  sampleIntSplineTo16BitTable(x, y, std::span(begin + first, begin + last + 1));
  const auto top = std::uint16_t(table.size() - 1);
  // The spline cuts at 65,535 even for a 256-entry table, and an overshoot to 260 would turn into
  // 4 when `buildGradationTable` narrows it to bytes.
  for (std::uint16_t& level : table) level = std::min(level, top);
  std::fill(begin, begin + first, begin[first]);
  std::fill(begin + last + 1, table.end(), begin[last]);
}

// For a high-bit source the film curve goes into the inversion instead, in
// `buildNegativeToneTable`.
bool takesGenericFilmCurve(const ToneConditions& conditions) {
  return !conditions.highBitSource && conditions.negative && conditions.genericFilm;
}

/// Where the levels of fixpoints lie behind the film curve, which comes before the tone curve.
std::function<double(double)> filmLevelMap(int channel, const FrameSettings& frame, const CurveRange& range,
                                           int levels, const ToneConditions& conditions) {
  if (!takesGenericFilmCurve(conditions) || !conditions.buildFilmCurve ||
      frame.colorMode != FrameColorMode::color)
    return {};
  const int width = range.highlight - range.shadow;
  // A narrow range gets finer steps, so that rounding to whole entries costs less: 256 levels give
  // 16384 / 256 = 64 steps each, 65,536 levels give 0, raised to 1.
  const int fineness = std::max(1, 16384 / (width + 1));
  const int last = width * fineness;
  Table film(std::size_t(last) + 1);
  conditions.buildFilmCurve(film, 0, last, 0, last, channel, frame, 0);
  // `film` is moved into the returned function, which is called after this one has ended. A level
  // outside shadow to highlight takes the film curve's end value.
  return [film = std::move(film), shadow = double(range.shadow), fineness, last,
          top = levels - 1.0](double level) {
    const int place = std::clamp(int((level * top - shadow) * fineness + 0.5), 0, last);
    return (shadow + double(film[place]) / fineness) / top;
  };
}

/// The tone curve of a channel with as many output levels as entries: 256 or 65,536.
Table buildCurve(int channel, const FrameSettings& frame, const ToneConditions& conditions, int levels) {
  const ChannelCurveBlock& block = frame.toneBlocks[channel];
  const int top = levels - 1, scale = top / 255;
  const CurveRange range(block, scale);
  Table table(levels);
  drawPointCurve(table, block, scale, range.shadow, range.highlight);

  const CblCurveFixpointSet fixpoints = loadCurveFixpoints(frame);
  std::function<double(double)> mapLevel;
  // The film curve is put before the finished table further down, so fixpoints have to be placed
  // where it will send their levels. Without fixpoints the map isn't built.
  if (!fixpoints.fixpoints().empty()) mapLevel = filmLevelMap(channel, frame, range, levels, conditions);
  fixpoints.applyToTable(table, {range.shadow, range.highlight, range.outputMin, range.outputMax, levels},
                         channel, mapLevel);

  if (range.shadow > 0)
    drawLine(table, 0, range.shadow - 1, 0, range.compressionMin, range.shadow, table[range.shadow]);
  // With highlight 240 at scale 1, a short shoulder slopes over entries 240 to 249 and is flat
  // from 250. With the highlight at the top there is no shoulder, and the last entry keeps the
  // curve's value.
  const int shoulderEnd = conditions.shortShoulder ? std::min(top, range.highlight + 10 * scale) : top;
  if (shoulderEnd > range.highlight) {
    drawLine(table, range.highlight, shoulderEnd - 1, range.highlight, table[range.highlight], shoulderEnd,
             range.compressionMax);
    std::fill(table.begin() + shoulderEnd, table.end(), std::uint16_t(range.compressionMax));
  }

  if (takesGenericFilmCurve(conditions) && conditions.applyFilmCurve)
    conditions.applyFilmCurve(table, frame, channel);
  if (!conditions.cameraRawDevelopment && frame.bitDepth != 1 && conditions.applyCameraToneCurve)
    conditions.applyCameraToneCurve(frame.imageWhiteBalance / 50.0, table, channel,
                                    frame.imageExposure / 50.0);
  return table;
}

/// What comes before the tone curve: the picture file's own curve or the gamma.
Table buildSourceTable(int channel, const FrameSettings& frame, const ToneConditions& conditions) {
  if (!conditions.negative && conditions.transferTable) {
    Table own(fullLevels);
    if (conditions.transferTable(own, colorOf(channel))) return own;
  }
  return buildToneGammaTable(fullLevels, channel, frame, conditions);
}

/// Tells where the film's picture begins and ends in a table whose last entry is `last`.
std::pair<double, double> filmRange(int channel, int last, const FrameSettings& frame,
                                    const ToneConditions& conditions) {
  const auto place = [last](double level, double gamma) {
    return std::pow(std::clamp(level, 0.0, 1.0), gamma) * last;
  };
  const FilmRange own = frame.filmParameters[channel];
  // An empty or very narrow range fails the 0.99 test, such as 0 to 0 or 0.5 to 0.5. The frame's
  // own range is used without gamma, while the standard one still needs it.
  if (conditions.highBitSource && own.high * 0.99 > own.low) return {place(own.low, 1), place(own.high, 1)};
  const FilmRange standard = conditions.defaultFilmRange[channel];
  const double gamma = conditions.gamma.value();
  return {place(standard.low, gamma), place(standard.high, gamma)};
}

/// A channel's grey-step curve.
Table buildCalibrationToneTable(int count, int channel, const ToneConditions& conditions) {
  std::vector<DoublePoint> points;
  if (conditions.greyStepCurvePoints) points = conditions.greyStepCurvePoints(count, count, colorOf(channel));
  if (points.size() < 2) throw DataError("the calibration has no grey steps");
  Table table(count);
  // With rising x, an entry that falls on a joint is written by the later segment alone. Points
  // with equal x divide by zero, but their loop has no entries, so the result is not used. Entries
  // outside the points stay 0.
  for (std::size_t k = 1; k < points.size(); ++k) {
    const DoublePoint &from = points[k - 1], &to = points[k];
    const double slope = (to.y - from.y) / (to.x - from.x);
    const double start = to.y - slope * to.x;
    for (int i = std::max(0, int(std::ceil(from.x))); i < to.x && i < count; ++i)
      table[i] = std::uint16_t(std::clamp(i * slope + start + 0.5, 0.0, count - 1.0));
  }
  return table;
}

/// The falling table that turns a channel of a negative into a positive.
Table buildNegativeToneTable(int count, int channel, const FrameSettings& frame,
                             const ToneConditions& conditions) {
  const int end = count - 1;
  const auto [from, to] = filmRange(channel, end, frame, conditions);
  const bool usesFilmCurve = conditions.highBitSource && conditions.buildFilmCurve;
  const double high = conditions.highBitSource ? end : 0.95 * count;
  const double low = conditions.highBitSource ? 0 : 0.05 * count;

  Table table(count);
  const int first = int(from) + 1, last = int(std::ceil(to));
  // With `from` below 1 just entry 0 lies in front of the film range, and a line ending at `from`
  // = 0 would divide by zero.
  if (first > 1)
    drawLine(table, 0, first - 1, 0, end, from, high);
  else
    table[0] = std::uint16_t(high + 0.5);

  if (usesFilmCurve && last > first) {
    conditions.buildFilmCurve(table, first, last - 1, low, high, channel, frame, conditions.gamma.value());
    std::reverse(table.begin() + first, table.begin() + last);
  } else {
    drawLine(table, first, last - 1, from, high, to, low);
  }
  if (frame.filmMode != 0 && channel != 0) {
    const double gain = double(frame.filmChannelGains[channel - 1]) - 1;
    for (int i = first; i < last; ++i) {
      // `depth` falls from 1 at `from` to 0 at `to`, so the gain sets in gradually and is full at
      // the end. A channel gain of 1.2 gives a factor of 1 + (1 - 0.0625) * 0.2 = 1.1875 halfway.
      const double depth = 1 - (i - from) / (to - from), square = depth * depth;
      const double level = table[i] * (1 + (1 - square * square) * gain);
      table[i] = std::uint16_t(std::clamp(level, 0.0, 65535.0));
    }
  }

  // When the film range reaches the table's end, `to` may equal `end`, and the closing line would
  // divide by zero.
  if (last >= end)
    table[end] = std::uint16_t(low + 0.5);
  else
    drawLine(table, last, end, to, low, end, 0);
  return table;
}

}  // namespace

std::vector<std::uint16_t> buildComposedGammaTable(int count, int channel, const ToneConditions& conditions) {
  Table table = conditions.gamma.table(count);
  const Table calibration = buildCalibrationToneTable(count, channel, conditions);
  for (std::uint16_t& level : table) level = calibration[level];
  return table;
}

std::vector<std::uint16_t> buildToneGammaTable(int count, int channel, const FrameSettings& frame,
                                               const ToneConditions& conditions) {
  if (!conditions.negative || !conditions.invertNegative) {
    if (conditions.calibrated && channel != 0) return buildComposedGammaTable(count, channel, conditions);
    return conditions.gamma.table(count);
  }
  Table inversion = buildNegativeToneTable(count, channel, frame, conditions);
  if (!conditions.calibrated) return inversion;
  Table table = buildCalibrationToneTable(count, channel, conditions);
  // Calibration comes first, inversion second. The calibrated levels were limited to `count` - 1,
  // so they are valid indexes here.
  for (std::uint16_t& level : table) level = inversion[level];
  return table;
}

std::vector<std::uint8_t> buildGradationTable(int channel, const FrameSettings& frame,
                                              const ToneConditions& conditions) {
  const Table table = buildCurve(channel, frame, conditions, 256);
  return {table.begin(), table.end()};
}

std::vector<std::uint8_t> buildGradationTableNoFixpoints(int channel, const FrameSettings& frame,
                                                         const ToneConditions& conditions) {
  FrameSettings plain = frame;
  plain.toneBlocks[channel].fixpointLevels = {};
  return buildGradationTable(channel, plain, conditions);
}

std::vector<std::uint16_t> buildToneCurve16(int channel, const FrameSettings& frame,
                                            const ToneConditions& conditions, int length) {
  const Table curve = buildCurve(channel, frame, conditions, fullLevels);
  Table gamma = buildSourceTable(channel, frame, conditions);
  if (conditions.cameraRawDevelopment && conditions.applyCameraGammaAdjust)
    conditions.applyCameraGammaAdjust(gamma);

  if (length == fullLevels) {
    for (std::uint16_t& level : gamma) level = curve[level];
    return gamma;
  }
  Table result(length);
  for (int i = 0; i < length; ++i) {
    // Interpolates in the source table, then looks the level up in the curve. At length 1024 entry
    // 1 lies at 64.06, between entries 64 and 65; `above` is held at the last entry. `length` must
    // be at least 2, as the step divides by `length` - 1.
    const double place = double(i) * (fullLevels - 1) / (length - 1);
    const int below = int(place), above = std::min(below + 1, fullLevels - 1);
    const double fraction = place - below;
    const double level = (1 - fraction) * gamma[below] + fraction * gamma[above];
    result[i] = curve[level];
  }
  return result;
}

std::vector<std::uint8_t> buildToneCurve8(int channel, const FrameSettings& frame,
                                          const ToneConditions& conditions, int length) {
  const Table curve = buildToneCurve16(channel, frame, conditions, length);
  std::vector<std::uint8_t> result(curve.size());
  // The divisor is 65,535 / 255, and adding 0.5 rounds: level 128 becomes 0, 129 becomes 1.
  std::ranges::transform(curve, result.begin(),
                         [](std::uint16_t level) { return std::uint8_t(level / 257.0 + 0.5); });
  return result;
}
