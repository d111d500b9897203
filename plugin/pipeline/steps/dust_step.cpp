/*
 * Translates the dust and scratch settings of a frame into an order for the defect removal and
 * runs it on the frame's rows. Settings become layers, with masks placed on the rows and scratch
 * directions turned along; for infrared modes a description of the scan with tone tables in both
 * directions is added. `orderUpToRetouching` decides beforehand at what size the rows are made,
 * and `dustRoadOf` offers the same preparation for frames that change later.
 */
#include "pipeline/steps/dust_step.h"

#include <algorithm>

#include "colorcorrection/mask_shapes.h"
#include "pipeline/source/infrared_channel.h"
#include "pipeline/steps/clone_step.h"
#include "pipeline/steps/color_steps.h"
#include "platform/error_log.h"
#include "platform/record_text.h"
#include "tonal/gamma_table.h"
#include "tonal/lookup_table.h"
#include "tonal/tone_tables.h"

namespace {

constexpr int dustLevels = 65536;

// Line art and frames that keep their infrared channel are left alone in every mode.
bool removesDefects(const FrameSettings& frame) {
  if (isLineArt(frame) || frame.keepInfrared) return false;
  // An unprocessed picture gives up only what the infrared proves to be dust.
  return usesInfrared(frame.defectRemovalMode) ||
         (frame.defectRemovalMode == DefectRemovalMode::layers && !isUnprocessed(frame));
}

/// The table of a negative falls.
EngineToneTable inverseOf(EngineToneTable table) {
  // `invertTable16` gets a rising table. A falling one is mirrored in its values first, and the
  // result is mirrored in its order. For entries 65535 - x the mirrored table is x, its inverse is
  // the same, and reversing gives 65535 - x again, which does lead 64535 back to 1000.
  if (table.front() <= table.back()) return invertTable16(table);
  for (std::uint16_t& entry : table) entry = std::uint16_t(dustLevels - 1 - entry);
  table = invertTable16(table);
  std::ranges::reverse(table);
  return table;
}

void buildEngineToneTables(InfraredScan& scan, const RunOrder& order) {
  const double gamma = activeGammaOf(order) / sourceGammaOf(order);
  const bool isRaw = isUnprocessed(order.frame);
  // Samples that keep the file's gamma need no tables; the engine gets the quotient of the gammas
  // and the tables stay as they were.
  if (isRaw && !order.settings.gammas.changesUnprocessed) {
    scan.linearGamma = gamma;
    return;
  }
  const ToneConditions conditions = toneConditionsOf(order);
  for (int c = 0; c < 3; ++c) {
    scan.forward[c] = isRaw
                          ? buildGammaTable(dustLevels, dustLevels, gamma, order.settings.gammas.limitsSlope)
                          : buildToneCurve16(isColorFrame(order.frame) ? c + 1 : 0, order.frame, conditions);
    scan.inverse[c] = inverseOf(scan.forward[c]);
  }
}

InfraredScan infraredScanOf(const RunOrder& order, const FrameGeometry& geometry) {
  const StoredScanValues& noted = order.image.info.scan;
  const ScanMode& mode = order.image.mode;
  InfraredScan scan{.resolution = int(geometry.xScale + 0.5),
                    .makerId = noted.makerId,
                    .modelNumber = noted.modelNumber,
                    .isScannedAlongRows = noted.swapAxes,
                    .isInverted = mode.negative && !mode.plainNegative && !isUnprocessed(order.frame),
                    .isKodachrome = mode.kodachrome,
                    .lightExponent = infraredGammaChange(order)};
  buildEngineToneTables(scan, order);
  return scan;
}

/// The user names the direction of scratches as the turned picture shows it.
DefectRemovalSettings settingsForRun(const DefectRemovalSettings& stored, const RunOrder& order) {
  DefectRemovalSettings settings = layerForRun(stored, order.settings.picture.isDustExpert);
  // A stored layer may still hold an infrared strength from another mode, which must not act when
  // the present mode uses no infrared.
  if (!usesInfrared(order.frame.defectRemovalMode)) settings.infraredRemoval = 0;
  // One or three quarter turns exchange the directions, two leave them. A scratch that the user
  // sees as vertical in a picture turned once runs horizontally in the rows.
  if (order.frame.quarterTurns % 2 != 0) {
    const bool isVertical = settings.scratchOrientation == ScratchOrientation::vertical;
    settings.scratchOrientation = isVertical ? ScratchOrientation::horizontal : ScratchOrientation::vertical;
  }
  return settings;
}

std::vector<DefectLayer> layersOfFrame(const RunOrder& order, const FrameGeometry& geometry) {
  const DefectLayerBlock block =
      loadDefectLayers(order.frame.defectSettings, usesInfrared(order.frame.defectRemovalMode));
  // The rows begin at 0, 0, so the picture is moved by the corner of the area. For a detail that
  // starts at pixel 110 of a picture starting at 0, the picture's left edge lies at -110, and
  // masks keep their place on the subject.
  const Rect picture = offsetRect(geometry.picture, -geometry.pixels.left, -geometry.pixels.top);
  std::vector<DefectLayer> layers;
  // The block has a fixed array, of which only the first `layerCount` entries are in use.
  for (const DefectRemovalSettings& stored : std::span(block.layers).first(block.layerCount)) {
    const std::string maskName = textFromField(stored.maskName);
    if (maskName.empty()) {
      layers.push_back({settingsForRun(stored, order)});
    } else if (const auto mask = order.records.masks.find(maskName); mask != order.records.masks.end()) {
      layers.push_back({settingsForRun(stored, order), placeStoredMask(mask->second, {}, picture)});
    } else {
      writeErrorLog("A layer of dust removal is left out: there is no mask \"" + maskName + "\".");
    }
  }
  return layers;
}

/// Like all masks, those of the layers lie on the whole picture. A layer whose mask is gone is left out.
DefectRemovalOrder defectRemovalOrderOf(const RunOrder& order, const FrameGeometry& geometry) {
  const DefectRemovalMode mode = order.frame.defectRemovalMode;
  // Automatic removal works with a single default layer; the layers stored in the frame are not
  // even loaded.
  const bool isAutomatic = mode == DefectRemovalMode::infraredAutomatic;
  return {.layers = isAutomatic ? std::vector{DefectLayer{initDefectRemovalSettings(1, true)}}
                                : layersOfFrame(order, geometry),
          .isAutomatic = isAutomatic,
          .scan = usesInfrared(mode) ? infraredScanOf(order, geometry) : InfraredScan{},
          .scratchFolder = order.settings.scratchFolder};
}

}  // namespace

// Dust and clone strokes are worked on at the file's size, so that a reduced picture is made from
// the retouched one. An order for the screen keeps its own size, as does a frame without
// retouching.
RunOrder orderUpToRetouching(RunOrder order) {
  const bool isRetouched = removesDefects(order.frame) || hasCloneStrokes(order);
  if (isRetouched && !order.isForScreen) order.frame = frameAtFileSize(order.frame, order.image.device);
  return order;
}

Rows removeDustAndScratches(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                            Progress& progress) {
  if (!removesDefects(order.frame)) return rows;
  const DefectRemovalOrder removal = defectRemovalOrderOf(order, geometry);
  // The infrared channel is read from the file only when a layer asks for it, and this has to be
  // judged after `settingsForRun` has cleared strengths that don't apply.
  const bool needsInfrared = std::ranges::any_of(removal.layers, usesInfraredRemoval, &DefectLayer::settings);
  return removeDefects(std::move(rows), needsInfrared ? readInfraredOfFrame(order, geometry) : nullptr,
                       removal, progress);
}

DustRoad dustRoadOf(const RunOrder& order) {
  // The order is copied once and shared by both functions, so they stay valid after the caller's
  // order is gone. Each call works on its own copy with the given frame and computes the geometry
  // anew, so the shared one never changes.
  const auto forAnyFrame = [shared = std::make_shared<const RunOrder>(order)](auto step) {
    return [shared, step](const FrameSettings& frame) {
      RunOrder run = *shared;
      run.frame = frame;
      return step(run, frameGeometry(frame, run.image.device));
    };
  };
  return {.removalOf = forAnyFrame(defectRemovalOrderOf), .infraredOf = forAnyFrame(readInfraredOfFrame)};
}
