#pragma once

#include <functional>

#include "settings/frame_settings.h"
#include "widgets/edit.h"

namespace dustItem {

/// The number beside each slider has an id of its own.
enum : int {
  infraredRemoval = 1639,
  infraredThreshold = 1138,
  infraredExtent = 1139,
  softwareRemoval = 1614,
  allDefects = 1618,
  whiteDefects = 1619,
  blackDefects = 1620,
  detection = 1133,
  defectSize = 1140,
  intensity = 1134,
  correctionExtent = 1132,
  elongatedScratches = 1615,
  whiteScratches = 1634,
  blackScratches = 1635,
  horizontal = 1626,
  vertical = 1627,
  scratchLength = 1136,
  scratchWidth = 1135,
  scratchContrast = 1141,
  scratchContinuity = 1137,
};

}  // namespace dustItem

/// The three kinds of removal of one layer. Each shows its values while it is switched on, and one always is.
Node defectLayerControls(Edit<DefectRemovalSettings>& layer, bool isInfrared,
                         const std::function<bool()>& isExpert);

/// What the switch between the simple and the expert's view leaves of a layer.
void keepOneKindOfRemoval(DefectRemovalSettings& layer, bool isInfrared);
