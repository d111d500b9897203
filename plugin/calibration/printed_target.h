#pragma once

#include <optional>
#include <vector>

#include "calibration/target_patches.h"
#include "colormanagement/transforms/color_transform.h"
#include "imaging/geometry/frame_shape.h"
#include "interfaces/patch_layout.h"

/// What the samples of a scan mean.
struct ScanColors {
  CblIcmProfile profile;
  RenderingIntent intent = RenderingIntent::perceptual;
  double gamma = 2.2;
};

/// Measures the target of a printer inside `frame` (inches), whichever way round it lies, and gives the
/// L*a*b* of its patches in the order of printing. A patch that is spoilt is all 0. It gives nothing when the
/// frame holds no such target in colour, and throws `DataError` when the profile can't be used.
std::optional<std::vector<Vector3>> measureTargetPatchesLab(const TargetPicture& picture,
                                                            const FrameShape& frame,
                                                            const PatchLayout& layout,
                                                            const ScanColors& colors);
