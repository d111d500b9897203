#include "mainwindow/frames/copy_settings.h"

#include <algorithm>
#include <string>

#include "settings/frames/frame_fields.h"

namespace {

/// Sets `id` to that of a new copy of the record, or to none when there is nothing to copy.
bool copyRecord(TaggedRecordFile& store, RecordType type, std::int32_t original, std::int32_t idLimit,
                const std::string& namePrefix, std::int32_t& id) {
  const auto data = original >= firstUserRecordId ? store.readRecord(type, original) : std::nullopt;
  if (!data) {
    id = 0;
    return true;
  }
  const auto free = store.findFreeRecordId(type, firstUserRecordId, idLimit);
  if (!free || !store.writeRecord(type, *free, *data, namePrefix + std::to_string(*free))) return false;
  id = *free;
  return true;
}

}  // namespace

void copyFrameSettings(const FrameSettings& source, FrameSettings& target) {
  using F = FrameSettings;
  copyFields<&F::qualityFactor, &F::screenRuling, &F::resolution, &F::keepPixelCount, &F::bitDepth,
             &F::colorMode, &F::scaleX, &F::scaleY, &F::flipX, &F::flipY, &F::quarterTurns, &F::rawOutput,
             &F::keepInfrared>(source, target);
  copyFilterFields(source, target);
  copyFields<&F::lineArtScreen, &F::defectRemovalMode>(source, target);
  copyFields<&F::toneBlocks, &F::toneAdjust, &F::curveBaseOutputs, &F::invert, &F::originalType,
             &F::globalCorrectionSetting, &F::histogramSetting, &F::fixpointPositions, &F::cm6SectorBytes,
             &F::cm6SectorExtras, &F::cm6Gains, &F::reserved92, &F::colorMatrix, &F::selectiveKind,
             &F::cm12Values, &F::colorLayers, &F::sixColorShift>(source, target);
  copyFields<&F::filmProfileId, &F::filmExposure, &F::filmParameters, &F::filmConversionFlag,
             &F::filmMakerCode, &F::filmChannelGains, &F::filmMode>(source, target);
  copyFields<&F::fastScan, &F::focusMode, &F::useCalibration, &F::sourceParamA, &F::sourceParamB,
             &F::multiSamplingLevel, &F::multiExposure>(source, target);
  std::ranges::copy(source.maskName, target.maskName);
  if (target.keepInfrared) target.setUprightRect(target.scanRect());
}

bool copyFrameLayersAndRecords(const FrameSettings& source, FrameSettings& target,
                               TaggedRecordFile& deviceStore) {
  target.defectSettings = source.defectSettings;
  return copyRecord(deviceStore, "IPTF", source.iptcRecordId, 65536, "IPTC_", target.iptcRecordId) &&
         copyRecord(deviceStore, "PCLF", source.cloneRecordId, 32768, "PixelCloning_", target.cloneRecordId);
}

FrameSettings withNameAndCaption(FrameSettings fresh, const FrameSettings& former) {
  copyFields<&FrameSettings::hasName, &FrameSettings::iptcRecordId, &FrameSettings::chosenNumber>(former,
                                                                                                  fresh);
  std::ranges::copy(former.name, fresh.name);
  return fresh;
}
