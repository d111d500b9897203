#pragma once

#include <vector>

#include "qtdialogs/profiling/gamut/gamut.h"
#include "qtdialogs/profiling/gamut/mapping_weights.h"
#include "qtdialogs/profiling/step_progress.h"

struct SurfacePair {
  Vector3 source, destination;
  bool isCompressed;  ///< The source reaches at least as far as the destination here.
};

/// Finds for each primary vertex of `source` its place on the surface of `destination`. The greys of both
/// gamuts must already lie on each other.
std::vector<SurfacePair> mapSurface(const CblGamut& source, const CblGamut& destination,
                                    const GamutMappingParams& params, const StepProgress& progress);
