#pragma once

#include <optional>

#include "imaging/geometry/region.h"
#include "settings/frame_settings.h"

/// A layer as the engine takes it.
struct DefectLayer {
  DefectRemovalSettings settings;
  std::optional<Region> mask = {};  ///< in pixels of the picture; none: everywhere

  bool operator==(const DefectLayer&) const = default;
};

inline bool usesSoftwareRemoval(const DefectRemovalSettings& layer) {
  return layer.softwareRemoval || layer.elongatedScratches;
}
/// A layer does one kind of work; the software's comes first.
inline bool usesInfraredRemoval(const DefectRemovalSettings& layer) {
  return layer.inUse && layer.infraredRemoval && !usesSoftwareRemoval(layer);
}

// Layers count from 1 here, as `currentLayer` does. `isInfrared` says that the frame is cleaned with its
// infrared channel.

/// Only the first layer begins with infrared removal.
DefectRemovalSettings initDefectRemovalSettings(int layerNumber, bool isInfrared);

/// A frame's layers with every value in its range. With `isInfrared`, layers that ask for both kinds of
/// removal get the switches of their defaults.
DefectLayerBlock loadDefectLayers(DefectLayerBlock stored, bool isInfrared);

/// Without the expert's view, what only that view shows has its default.
DefectRemovalSettings layerForRun(DefectRemovalSettings layer, bool isExpert);

/// Compares the values of one kind of removal, whatever the masks are.
bool defectSettingsEqual(const DefectRemovalSettings& a, const DefectRemovalSettings& b, bool isInfrared);

// These work on the current layer. False, and nothing changed, where it can't be done.
bool addDefectLayer(DefectLayerBlock& block);
bool deleteDefectLayer(DefectLayerBlock& block);
bool moveDefectLayerEarlier(DefectLayerBlock& block);
bool moveDefectLayerLater(DefectLayerBlock& block);
/// The layer keeps its mask. The preset may come from outside: its values are brought into their ranges.
void applyDefectPreset(DefectLayerBlock& block, DefectRemovalSettings preset);
void resetDefectLayer(DefectLayerBlock& block, bool isInfrared);
