/*
 * Manages the stack of removal layers stored with a frame: loading, editing, comparing and
 * preparing them for a run. The block is a fixed array in which the first `layerCount` entries
 * count, and `currentLayer` selects one of them, starting at 1. The editing functions rely on both
 * numbers being in range, which `loadDefectLayers` sees to, and keep them so.
 */
#include "retouch/defect_layers.h"

#include <algorithm>
#include <tuple>

#include "settings/frames/frame_check.h"
#include "settings/frames/frame_defaults.h"

namespace {

DefectRemovalSettings& currentLayerOf(DefectLayerBlock& block) {
  return block.layers[block.currentLayer - 1];
}

// Neither the mask's name nor `inUse` is among these values, nor among the software's.
auto infraredValues(const DefectRemovalSettings& layer) {
  return std::tuple(layer.infraredRemoval, layer.infraredThreshold, layer.infraredExtent);
}

auto softwareValues(const DefectRemovalSettings& layer) {
  return std::tuple(layer.softwareRemoval, layer.elongatedScratches, layer.intensity, layer.correctionExtent,
                    layer.defectSize, layer.detection, layer.defectType, layer.scratchWidth,
                    layer.scratchContrast, layer.scratchLength, layer.scratchContinuity, layer.scratchType,
                    layer.scratchOrientation);
}

bool moveCurrentLayerTo(DefectLayerBlock& block, int layerNumber) {
  if (layerNumber < 1 || layerNumber > block.layerCount) return false;
  // The swap comes first, as `currentLayerOf` still needs the old number. The selection then
  // follows the moved layer.
  std::swap(currentLayerOf(block), block.layers[layerNumber - 1]);
  block.currentLayer = std::uint16_t(layerNumber);
  return true;
}

}  // namespace

DefectRemovalSettings initDefectRemovalSettings(int layerNumber, bool isInfrared) {
  return defaultDefectLayer(isInfrared && layerNumber == 1);
}

DefectLayerBlock loadDefectLayers(DefectLayerBlock stored, bool isInfrared) {
  stored.layerCount = std::clamp<std::uint16_t>(stored.layerCount, 1, stored.layers.size());
  // Needs the count already clamped: with room for four layers, a count of 6 and a current layer
  // of 9 both become 4.
  stored.currentLayer = std::clamp<std::uint16_t>(stored.currentLayer, 1, stored.layerCount);
  for (int number = 1; number <= stored.layerCount; ++number) {
    DefectRemovalSettings& layer = stored.layers[number - 1];
    repairDefectLayer(layer);
    // Only a conflict between both switches is settled here. `elongatedScratches` is set along
    // with them, because it alone would make the layer a software one and keep infrared removal
    // from running.
    if (!isInfrared || !layer.softwareRemoval || !layer.infraredRemoval) continue;
    const DefectRemovalSettings defaults = initDefectRemovalSettings(number, isInfrared);
    layer.softwareRemoval = defaults.softwareRemoval;
    layer.elongatedScratches = defaults.elongatedScratches;
    layer.infraredRemoval = defaults.infraredRemoval;
  }
  return stored;
}

DefectRemovalSettings layerForRun(DefectRemovalSettings layer, bool isExpert) {
  // Holds for experts too: with both switches on, the software's wins.
  if (layer.softwareRemoval) layer.infraredRemoval = 0;
  if (isExpert) return layer;
  const DefectRemovalSettings defaults = defaultDefectLayer(false);
  layer.correctionExtent = defaults.correctionExtent;
  layer.elongatedScratches = defaults.elongatedScratches;
  layer.scratchWidth = defaults.scratchWidth;
  layer.scratchContrast = defaults.scratchContrast;
  layer.scratchLength = defaults.scratchLength;
  layer.scratchContinuity = defaults.scratchContinuity;
  layer.scratchOrientation = defaults.scratchOrientation;
  return layer;
}

bool defectSettingsEqual(const DefectRemovalSettings& a, const DefectRemovalSettings& b, bool isInfrared) {
  if (a.inUse != b.inUse) return false;
  return isInfrared ? infraredValues(a) == infraredValues(b) : softwareValues(a) == softwareValues(b);
}

bool addDefectLayer(DefectLayerBlock& block) {
  if (block.layerCount == block.layers.size()) return false;
  block.currentLayer = ++block.layerCount;
  // A new layer goes to the end and is selected. It starts without infrared removal, even if the
  // frame has that channel.
  currentLayerOf(block) = initDefectRemovalSettings(block.currentLayer, false);
  return true;
}

bool deleteDefectLayer(DefectLayerBlock& block) {
  if (block.layerCount == 1) return false;
  // Closes the gap through to the array's end, then empties the last slot. Deleting layer 2 of 3
  // selects the former third as 2; deleting 3 of 3 selects 2.
  std::shift_left(block.layers.begin() + block.currentLayer - 1, block.layers.end(), 1);
  block.layers.back() = {};
  block.currentLayer = std::min(block.currentLayer, --block.layerCount);
  return true;
}

bool moveDefectLayerEarlier(DefectLayerBlock& block) {
  return moveCurrentLayerTo(block, block.currentLayer - 1);
}

bool moveDefectLayerLater(DefectLayerBlock& block) {
  return moveCurrentLayerTo(block, block.currentLayer + 1);
}

void applyDefectPreset(DefectLayerBlock& block, DefectRemovalSettings preset) {
  // The mask's name has to be saved into the preset before the preset replaces the layer.
  std::ranges::copy(currentLayerOf(block).maskName, preset.maskName);
  preset.inUse = 1;
  repairDefectLayer(preset);
  currentLayerOf(block) = preset;
}

void resetDefectLayer(DefectLayerBlock& block, bool isInfrared) {
  applyDefectPreset(block, initDefectRemovalSettings(block.currentLayer, isInfrared));
}
