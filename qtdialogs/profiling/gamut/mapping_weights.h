#pragma once

#include "imaging/numbers/vector3.h"

/// How the search for the place of a surface colour weighs its wishes. The first three weigh differences in
/// lightness, chroma and hue.
struct GamutMappingWeights {
  Vector3 absolute;    ///< to stay near the colour itself
  Vector3 smoothness;  ///< to move as the neighbours do
  Vector3 radial;      ///< to stay on the ray from the centre
  double cuspAlignment;
  double cuspReach;  ///< how far from a cusp colours follow it, at least
  double push;       ///< how far outward the colour is moved first, so that it prefers saturated places
};

/// What sets the rendering intents apart.
struct GamutMappingParams {
  double surfaceCompression;  ///< the share of its way that a colour outside the destination goes
  double surfaceExpansion;    ///< the same for a colour inside
  double interiorWeight;      ///< how firmly colours below the surface are held
  double smoothing;
  double saturationBoost;
  GamutMappingWeights usual;
  GamutMappingWeights yellow;  ///< Yellow has its own, since it turns dirty with a little less lightness.

  /// Blends the weights by hue and chroma.
  GamutMappingWeights weightsForHue(const Vector3& color) const;
};

constexpr GamutMappingParams perceptualMapping{
    .surfaceCompression = 1,
    .surfaceExpansion = 0,
    .interiorWeight = 0.5,
    .smoothing = 1,
    .saturationBoost = 0,
    .usual = {{1.6, 1, 1}, {15, 8, 5}, {0.3, 0.1, 0.2}, 0.18, 60, 5},
    .yellow = {{1.5, 1.6, 1}, {15, 8, 5}, {0.1, 0.1, 0.2}, 0.7, 60, 15}};

constexpr GamutMappingParams saturationMapping{
    .surfaceCompression = 0.9,
    .surfaceExpansion = 1.3,
    .interiorWeight = 1,
    .smoothing = 3,
    .saturationBoost = 0.8,
    .usual = {{1.5, 1.5, 0.5}, {20, 10, 7}, {0.3, 0.1, 0.2}, 0.6, 70, 10},
    .yellow = {{1.5, 3, 0.5}, {20, 10, 7}, {0.1, 0.1, 0.2}, 1, 70, 15}};
