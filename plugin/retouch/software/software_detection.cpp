/*
 * Runs the two detectors that a layer asks for into one map, and tells how many rows around a band
 * they need and how their marks are to be filled. Dust comes first, because its texture check and
 * dilation work on the whole map and would otherwise take in the scratches too. The mask is
 * applied again at the end, since widened marks can cross its border.
 */
#include "retouch/software/software_detection.h"

#include <algorithm>

#include "retouch/software/directional_scan.h"
#include "retouch/software/long_scratches.h"
#include "retouch/software/texture.h"

namespace {

constexpr int fullIntensity = 100;

int textureWindow(const DefectRemovalSettings& settings) {
  constexpr int bySize[] = {16, 26, 30, 40, 50, 60, 70, 78, 86, 92, 100, 106};
  // The defect size must be 1 to 12, even when dust removal is off, as `detectionReach` asks for
  // the window in any case.
  return bySize[settings.defectSize - 1];
}

template <class Sample>
void detectDust(ImageView<const Sample> image, Point origin, const DefectLayer& layer, DefectMap& map,
                const Progress& progress) {
  const DefectRemovalSettings& settings = layer.settings;
  scanDirectionalDefects(image, settings, map, progress);
  // Marks outside the mask must go before the dilation, or they could grow into it.
  clearOutsideMask(map, origin, layer.mask);
  if (settings.intensity != fullIntensity) {
    confirmCandidates(image, textureWindow(settings), settings.intensity * 256 / fullIntensity, map);
    dilateMap(map, settings.correctionExtent, DefectCode::texture);
  }
  dilateMap(map, settings.correctionExtent, DefectCode::defect);
}

}  // namespace

template <class Sample>
DefectMap detectDefects(ImageView<const Sample> image, Point origin, const DefectLayer& layer,
                        const Progress& progress) {
  DefectMap map(image.rows, image.width, 1);
  if (layer.settings.softwareRemoval) detectDust(image, origin, layer, map, progress);
  // The scratch search takes no progress, so this is the last chance to cancel.
  progress.throwIfCancelled();
  if (layer.settings.elongatedScratches) detectLongScratches(image, origin, layer, map);
  clearOutsideMask(map, origin, layer.mask);
  return map;
}

template DefectMap detectDefects(ImageView<const std::uint8_t>, Point, const DefectLayer&, const Progress&);
template DefectMap detectDefects(ImageView<const std::uint16_t>, Point, const DefectLayer&, const Progress&);

int detectionReach(const DefectRemovalSettings& settings) {
  // The two extents stand for the two dilations in `detectDust`. Size 4, detection 50 and extent 2
  // give max(23, 40) + 4 = 44.
  const int dust =
      std::max(directionalScanReach(settings), textureWindow(settings)) + 2 * settings.correctionExtent;
  return std::max(settings.softwareRemoval ? dust : 0,
                  settings.elongatedScratches ? longScratchReach(settings) : 0);
}

FillRule softwareFillRule(const DefectRemovalSettings& settings) {
  const int width = settings.scratchWidth;
  const int radius = !settings.elongatedScratches || width > 8 ? 3 : width > 3 ? 2 : 1;
  // Deep enough for a few of the largest marks side by side.
  constexpr int depth = 30;
  // Narrow scratches get a smaller radius but more passes: radius 3 gives 10, 2 gives 15 and 1
  // gives 30, so the product stays 30.
  return {.radius = radius, .innerPasses = depth / radius};
}
