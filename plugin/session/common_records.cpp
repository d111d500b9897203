#include "session/common_records.h"

#include "autodetect/motif_presets.h"
#include "colorcorrection/color_layers.h"
#include "colorcorrection/grey_conversion.h"
#include "document/new_frames.h"
#include "document/picture_records.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "session/picture_stores.h"
#include "settings/frames/found_values.h"
#include "settings/frames/frame_check.h"
#include "settings/stores/presets.h"

namespace {

std::string commonStorePath() {
  return joinPath(getPrefsFolder(), "BL Gemeinsame Korrekturen.prf");
}

/// Frames named a type of the user's by its place among them.
void numberImageTypes(TaggedRecordFile& appStore) {
  std::vector<std::pair<std::string, RecordBytes>> records;
  for (const std::int32_t id : appStore.recordIds(motifPresetType))
    records.emplace_back(appStore.getRecordName(motifPresetType, id),
                         appStore.readRecord(motifPresetType, id).value_or(RecordBytes()));
  appStore.deleteRecordsInIdRange(motifPresetType);
  for (std::int32_t id = firstUserRecordId; const auto& [name, data] : records)
    appStore.writeRecord(motifPresetType, id++, data, name);
}

/// Sets named masks that anybody could change, and went by the common conversion and options.
void completeSets(TaggedRecordFile& appStore, RecordType type, std::size_t startOfFrames,
                  const PictureSettings& settings) {
  for (const std::int32_t id : appStore.recordIds(type)) {
    RecordBytes set = appStore.readRecord(type, id).value_or(RecordBytes());
    if (set.size() < startOfFrames + sizeof(FrameSettings)) continue;
    FrameRecords named;
    named.greyConversion = loadGreyConversionSettings(appStore);
    for (std::size_t at = startOfFrames; at + sizeof(FrameSettings) <= set.size();
         at += sizeof(FrameSettings))
      if (auto frame = readFrameRecord(std::span(set).subspan(at, sizeof(FrameSettings))))
        renameMasks(*frame, [&](const std::string& name) {
          if (auto mask = readStoredMask(appStore, correctionMaskType, name)) named.masks[name] = *mask;
          return name;
        });
    std::ranges::copy(recordsForSet(named, settings), std::back_inserter(set));
    appStore.writeRecord(type, id, set, appStore.getRecordName(type, id));
  }
}

}  // namespace

void keepCommonRecords(TaggedRecordFile& appStore, const RunSettings& settings) {
  if (!appStore.isOpen() || fileExists(commonStorePath())) return;
  nameOlderStores();
  TaggedRecordFile common = appStore.scratchCopy();
  saveOwnSettings(common, settings.picture);
  saveUsualProfile(common, settings.colors);
  if (common.keepAt(commonStorePath()) != StoreStatus::open) return;
  TaggedRecordFile::Changes changes(appStore);
  numberImageTypes(appStore);
  completeSets(appStore, settingsSetType, 0, settings.picture);
  for (const bool isFilm : {false, true})
    completeSets(appStore, frameSetRecordType({.transparency = isFilm}), sizeof(std::int16_t),
                 settings.picture);
  (void)changes.save();
}

void takeCommonRecords(TaggedRecordFile& pictureStore) {
  if (hasOwnSettings(pictureStore)) return;
  TaggedRecordFile common;
  TaggedRecordFile::Changes changes(pictureStore);
  for (const bool isFilm : {false, true}) {
    const RecordType type = frameListRecordType({.transparency = isFilm});
    for (const std::int32_t id : pictureStore.recordIds(type)) {
      if (!common.isOpen() && common.openForReading(commonStorePath()) != StoreStatus::open) return;
      const auto record = pictureStore.readRecord(type, id);
      auto frame = record ? readFrameRecord(*record) : std::nullopt;
      if (!frame) continue;
      keepMasks(*frame, pictureStore, common);
      // Such a version noted the frame's place in this, too. The tones that the user has seen stay.
      if (frame->foundTonesOrigin != 0 && isFound(*frame, FrameValue::tones))
        noteTonesFoundFor(*frame, frame->filmMeasurementMark != 0);
      pictureStore.writeRecord(type, id, *frame, pictureStore.getRecordName(type, id));
    }
  }
  if (!hasOwnSettings(common)) return;
  saveGreyConversionSettings(pictureStore, loadGreyConversionSettings(common));
  saveOwnSettings(pictureStore, loadOwnSettings(common, {}));
  (void)changes.save();  // The next saving tries again.
}

std::optional<ProfileAssignment> takeCommonProfile(const TaggedRecordFile& pictureStore,
                                                   const SourceImage& image) {
  TaggedRecordFile common;
  if (image.isCameraRaw || hasOwnSettings(pictureStore) ||
      common.openForReading(commonStorePath()) != StoreStatus::open)
    return std::nullopt;
  return loadChosenProfile(common, image);
}
