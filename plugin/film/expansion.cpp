#include "film/expansion.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int lastPosition = 255, leastMarkerGap = 20;
constexpr double top = 65535, nothing = 1e-10;
/// Samples that are proportional to the light are shown with this gamma.
constexpr double displayGamma = 2;

}  // namespace

MarkerScale::MarkerScale(const Negative& negative)
    : gamma(negative.isHighBit ? displayGamma / negative.film.sourceGamma : 1) {}

int MarkerScale::positionOf(float level) const {
  return int((1 - std::pow(level, 1 / gamma)) * lastPosition + 0.5);
}

float MarkerScale::levelAt(int position) const {
  return float(std::pow(1 - double(position) / lastPosition, gamma));
}

FilmParameters moveFilmMarker(FilmParameters parameters, int channel, float FilmRange::*end, int distance,
                              const MarkerScale& scale) {
  for (int moved = 0; moved < std::ssize(parameters) && distance != 0; ++moved) {
    if (channel != 0 && channel != moved) continue;
    FilmRange& range = parameters[moved];
    const int wanted = scale.positionOf(range.*end) + distance;
    const int position = end == &FilmRange::high
                             ? std::min(wanted, scale.positionOf(range.low) - leastMarkerGap)
                             : std::max(wanted, scale.positionOf(range.high) + leastMarkerGap);
    range.*end = scale.levelAt(std::clamp(position, 0, lastPosition));
  }
  return parameters;
}

std::optional<ExtremeColors> filmParametersToWheelColours(const FilmParameters& parameters,
                                                          const DarkestAndBrightest& samples) {
  ExtremeColors colors;
  for (int color = 0; color < 3; ++color) {
    const double high = parameters[color + 1].high, width = high - parameters[color + 1].low;
    if (width <= nothing) return {};
    colors.light[color] = std::clamp((high - samples.darkest[color] / top) / width, 0.0, 1.0);
    colors.dark[color] = std::clamp((high - samples.brightest[color] / top) / width, 0.0, 1.0);
  }
  return colors;
}

FilmParameters wheelColoursToFilmParameters(const FilmParameters& parameters, const ExtremeColors& colors,
                                            const DarkestAndBrightest& samples) {
  constexpr double rounding = 0.5 / top;
  FilmParameters taken = parameters;
  for (int color = 0; color < 3; ++color) {
    const double clearest = samples.brightest[color] / top, densest = samples.darkest[color] / top;
    const double light = colors.light[color], dark = colors.dark[color];
    if ((clearest - densest) * (light - dark) <= nothing) return parameters;
    const double width = (clearest - densest) / (light - dark);
    double high = clearest + dark * width, low = high - width;
    // One end stops at the end of the scale, and the other still gives its colour.
    if (high > 1 + rounding) high = 1, low = 1 - (1 - densest) / light;
    if (low < -rounding) high = clearest / (1 - dark);
    taken[color + 1] = {float(std::max(low, 0.0)), float(std::min(high, 1.0))};
  }
  return taken;
}

RecordBytes expansionPresetOf(const FilmParameters& parameters, bool isHighBit) {
  ByteWriter writer;
  for (const FilmRange range : parameters) {
    for (const double level : {range.low, range.high})
      isHighBit ? writer.u16(std::uint16_t(level * top + 0.5)) : writer.u8(std::uint8_t(level * 255 + 0.5));
  }
  return writer.take();
}

std::optional<FilmParameters> readExpansionPreset(const RecordBytes& preset, bool isHighBit) {
  FilmParameters parameters = wholeFilmRange;
  if (preset.size() != expansionPresetOf(parameters, isHighBit).size()) return {};
  ByteReader reader(preset);
  const auto next = [&] { return float(isHighBit ? reader.u16() / top : reader.u8() / 255.0); };
  for (FilmRange& range : parameters) range = {next(), next()};
  return parameters;
}
