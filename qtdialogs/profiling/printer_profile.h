#pragma once

#include <span>

#include "platform/progress.h"
#include "qtdialogs/profiling/icc/icc_profile.h"

/// Makes the profile of a printer from the RGB of patches (0 to 1) and the L*a*b* that they were printed in.
/// Patches with L* 0 count as not measured. It works on all processors, and the tables are the same for any
/// number of them. Throws `WorkCancelled`, and `WorkFailed` when the colours are not those of a printer.
CblICCProfile buildPrinterProfile(std::span<const Vector3> rgb, std::span<const Vector3> lab,
                                  Progress& progress);

/// Tells whether anything was measured.
bool hasPositiveValue(std::span<const Vector3> lab);
bool hasLightPatch(std::span<const Vector3> lab, double threshold);
