#pragma once

#include <optional>
#include <vector>

#include "imaging/numbers/small_matrix.h"
#include "interfaces/patch_layout.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

class MainWorkbench;

/// Adds the button of the printer wizard, and opens and measures the scan of a target for it.
void wirePrinterProfiling(MainWorkbench& workbench);

/// Measures the target in the order's frame, without the frame's corrections. It gives nothing when there is
/// none, and throws as the road does.
std::optional<std::vector<Vector3>> measureTargetInFrame(const RunOrder& order, const PatchLayout& layout,
                                                         Progress& progress);
