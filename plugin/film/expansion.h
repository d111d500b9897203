#pragma once

#include <optional>

#include "film/negative_conversion.h"
#include "settings/stores/presets.h"

// The film parameters as the user sets them: by markers on a histogram, by colours, and from presets.

/// The share of the pixels that the automatic may take for dust and lights.
constexpr float largestAutoTolerance = 0.001f;

/// Converts between a parameter and its marker, which runs from 0 for the clearest film to 255 for the
/// densest.
struct MarkerScale {
  double gamma = 1;  ///< that the samples are shown with

  explicit MarkerScale(const Negative& negative);
  int positionOf(float level) const;
  float levelAt(int position) const;
};

/// Moves one end of a channel by so many positions, but not close to the other. The master takes all along.
FilmParameters moveFilmMarker(FilmParameters parameters, int channel, float FilmRange::*end, int distance,
                              const MarkerScale& scale);

/// Red, green and blue from 0 to 1.
using FilmColor = std::array<double, 3>;
/// What the densest and the clearest pixel of a frame become, before the film curve.
struct ExtremeColors {
  FilmColor light{}, dark{};
};
std::optional<ExtremeColors> filmParametersToWheelColours(const FilmParameters& parameters,
                                                          const DarkestAndBrightest& samples);
/// Each channel comes as near to these colours as the scale lets it. The master stays.
FilmParameters wheelColoursToFilmParameters(const FilmParameters& parameters, const ExtremeColors& colors,
                                            const DarkestAndBrightest& samples);

/// A preset has two bytes for each parameter of a source with more than 8 bits, else one.
RecordBytes expansionPresetOf(const FilmParameters& parameters, bool isHighBit);
/// It gives nothing for a preset of the other depth.
std::optional<FilmParameters> readExpansionPreset(const RecordBytes& preset, bool isHighBit);
