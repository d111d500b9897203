#pragma once

#include <vector>

#include "imaging/numbers/small_matrix.h"
#include "interfaces/patch_layout.h"

/// The RGB colours (0 to 1) of the target in the order of printing: four black and four white patches that
/// show where it begins, and a grid of 1,000 in a shuffled order. Sheets that people have printed depend on
/// this order.
std::vector<Vector3> makeProfilingPatches();

/// A sheet has 8 bits, so this is the colour that a patch is really printed with.
Vector3 printedColorOf(const Vector3& patch);

/// Arranges patches in about the shape of an upright A4 sheet.
PatchLayout layOutPatches(int count);
