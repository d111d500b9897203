/*
 * Fits a grid that carries one gamut into another after AxisMapping has aligned the greys. Pairs
 * of input and output colours guide the fit: greys with a high weight, surface colours, and inner
 * colours that restrain the interior. The constructor then changes the node values up to twice,
 * first to raise saturation and then to set white. map() sends a colour through the axis first, so
 * the inputs of the pairs are colours that have already passed it.
 */
#include "qtdialogs/profiling/gamut/gamut_mapping.h"

#include <algorithm>

#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/gamut/surface_mapping.h"
#include "qtdialogs/profiling/interpolator/multigrid_fit.h"

namespace {

using GuidePairs = std::vector<FitPoint<3>>;

/// Greys stay on their line, and only the darkest bend towards the black that the destination has.
GuidePairs pairsOfGreys(const AxisMapping& axis, const CblGamut& destination) {
  constexpr int count = 512;
  const double bendLength = vec3Distance(axis.targetBottom(), destination.bottom());
  GuidePairs pairs;
  for (int i = 0; i < count; ++i) {
    const double lightness = 100.0 * i / (count - 1);
    // The depth is 0 at bendLength above the lower end of the greys and 1 at that end. With an end
    // at 10 and a length of 8, lightness 14 gives 0.5, which stays 0.5 through both easings below.
    // Without a gap to bridge the depth is 0, which also avoids a division by zero.
    const double depth = bendLength > 0.001 ? 1 + (axis.targetBottom()[0] - lightness) / bendLength : 0;
    const double eased = easeInAndOut(std::clamp(depth, 0.0, 1.0));
    const double bend = eased * eased + easeInAndOut(eased) * (1 - eased);
    const Vector3 towardBlack = pointAtLightness(destination.top(), destination.bottom(), lightness);
    pairs.push_back({axis.mappedGrey(lightness), vec3Lerp(axis.targetGrey(lightness), towardBlack, bend), 5});
  }
  return pairs;
}

/// Adds the move of a surface colour, and a colour a fifth of the way to grey that stays where it is.
void addSurfacePairs(GuidePairs& pairs, const SurfacePair& pair, const AxisMapping& axis,
                     const GamutMappingParams& params) {
  const double share = pair.isCompressed ? params.surfaceCompression : params.surfaceExpansion;
  const Vector3 moved = vec3Lerp(pair.source, pair.destination, share);
  pairs.push_back({pair.source, moved});
  // Starts from the moved colour when compressing and from the source colour when expanding. The
  // same colour gives input and output, so this pair differs only by the shift between the two
  // grey lines and keeps the surface's move from spreading inwards.
  const Vector3& inner = pair.isCompressed ? moved : pair.source;
  pairs.push_back({vec3Lerp(inner, axis.mappedGrey(inner[0]), 0.2),
                   vec3Lerp(inner, axis.targetGrey(inner[0]), 0.2),
                   params.interiorWeight * params.interiorWeight});
}

CblDataInterpolator<3> fitColourMap(const AxisMapping& axis, const CblGamut& source,
                                    const CblGamut& destination, const GamutMappingParams& params,
                                    const StepProgress& progress) {
  GuidePairs pairs = pairsOfGreys(axis, destination);
  // The surface has to pass the axis mapping too, since the grid receives its input from there.
  // The reference wrapper avoids a copy of the mapping with its curve.
  const CblGamut onAxis = source.mappedBy(std::cref(axis));
  for (const SurfacePair& pair : mapSurface(onAxis, destination, params, partOfStep(progress, 0, 0.85)))
    addSurfacePairs(pairs, pair, axis, params);
  const FitSettings<3> settings{.inputs = {{0, -150, -150}, {100, 150, 150}},
                                .outputs = GridBox<3>::around(pairs.front().output),
                                .nodesPerSide = 33,
                                .smoothing = params.smoothing,
                                .noise = {0.005, 0.005, 0.005}};
  return fitWeighted(pairs, settings, partOfStep(progress, 0.85, 1));
}

/// Takes a share of the way from grey to the surface to a larger one. Near grey it changes nothing.
double boostedShare(double share, double strength) {
  // Shares of 0 and 1 stay as they are. With strength 1, a share of 0.5 has a boosted value of
  // 0.667, of which the weight 5/18 is applied, giving 0.546. A strength of 0 changes nothing.
  const double boosted = (strength * share + share) / (strength * share + 1);
  const double warped = 2 * share / (5 - 4 * share), z = warped - std::floor(warped);
  const double eased = (warped < 1 ? z / (3 - 2 * z) : 1 + 3 * z / (1 + 2 * z)) / 2;
  return std::lerp(share, boosted, 5 * eased / (4 * eased + 1));
}

}  // namespace

CblGamutMapping::CblGamutMapping(const CblGamut& source, const CblGamut& destination,
                                 const GamutMappingParams& params, const StepProgress& progress)
    : axis_(source, destination),
      colourMap_(fitColourMap(axis_, source, destination, params, partOfStep(progress, 0, 0.95))) {
  // `axis_` must exist before the fit, and the boost must come before white is set, because it
  // moves node values as well.
  if (params.saturationBoost > 0)
    boostSaturation(source, destination, params.saturationBoost, partOfStep(progress, 0.95, 1));

  // The fit misses white by a little, which would put ink on the bare paper.
  const Vector3 white = map(source.top()), black = map(source.bottom());
  // Takes the mapped white to the destination's top and leaves the mapped black in place.
  const AffineMotion ontoWhite = affineFromSegments(white, black, destination.top(), black);
  colourMap_.resetValues([&](const Vector3& color, auto) { return ontoWhite(color); });
  progress(1);
}

void CblGamutMapping::boostSaturation(const CblGamut& source, const CblGamut& destination, double strength,
                                      const StepProgress& progress) {
  // Both ends are read before any node changes, so all nodes are measured against the same grey
  // line.
  const Vector3 white = map(source.top()), black = map(source.bottom());
  colourMap_.resetValues([&](const Vector3& color, auto) {
    // Reports no advance, but lets `progress` throw during the pass.
    progress(0);
    const Vector3 grey = pointAtLightness(black, white, color[0]);
    const auto crossings = destination.surface().intersectLine(grey, color);
    // Along the line, grey is 0 and the colour is 1. An exit at or before 1 means that the colour
    // is already on the surface or beyond it, so it stays.
    if (!crossings || crossings->last <= 1) return color;
    // With an exit at 2 the share is 0.5; strength 1 makes it 0.546, and the colour moves to 1.09
    // times its distance from grey. As the share can't pass 1, the colour doesn't pass the
    // surface.
    return vec3Lerp(grey, color, crossings->last * boostedShare(1 / crossings->last, strength));
  });
}
