#pragma once

#include <functional>

#include "qtdialogs/profiling/icc/icc_profile.h"

/// Gives the function from RGB (0 to 1) to L*a*b* relative to the medium's white: the profile's colorimetric
/// table, or else its curves and primaries. Throws `DataError` when it has neither.
std::function<Vector3(const Vector3&)> evaluateProfile(const CblICCProfile& profile);
