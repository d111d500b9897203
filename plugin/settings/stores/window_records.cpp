#include "settings/stores/window_records.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::int32_t firstId = 128;
constexpr std::int32_t onlyId = 16000;

bool isLength(double length) {
  return length > 0 && std::isfinite(length);
}

struct PreviewBoxRecord {
  std::int32_t version = 1;
  ReservedBytes<4> reserved4{};
  DoubleRect box;
  std::uint8_t isSet = 1;
  ReservedBytes<7> reserved41{};
};
static_assert(sizeof(PreviewBoxRecord) == 48);
constexpr RecordType previewBoxType = "PvBx";

std::int32_t previewBoxId(const ScanMode& mode) {
  constexpr std::int32_t firstOptionId = 130, forNegatives = 50;
  const std::int32_t id =
      mode.option ? firstOptionId + std::max(*mode.option, 0) : firstId + mode.transparency;
  return id + (mode.negative ? forNegatives : 0);
}

int loadToolState(const TaggedRecordFile& store, RecordType type, std::uint8_t usual, std::uint8_t highest) {
  std::uint8_t state = usual;
  store.readRecord(type, firstId, state);
  return std::min(state, highest);
}

bool storeToolState(TaggedRecordFile& store, RecordType type, int state) {
  return store.writeRecord(type, firstId, static_cast<std::uint8_t>(state), "");
}

}  // namespace

DialogPositions loadDialogPositions(const TaggedRecordFile& appStore) {
  constexpr Point usual{10, 10}, besideTools{371, 10};
  DialogPositions positions;
  positions.fill(usual);
  positions[0] = {282, 10};
  positions[19] = {520, 10};
  positions[22] = {282, 200};
  positions[28] = {282, 215};
  positions[32] = {10, 561};
  appStore.readRecord("DPOS", onlyId, positions);
  if (positions[47] == usual) positions[47] = besideTools;
  return positions;
}

bool saveDialogPositions(TaggedRecordFile& appStore, const DialogPositions& positions) {
  return appStore.writeRecord("DPOS", onlyId, positions, "Dialog Positions");
}

std::optional<PreviewOrientation> loadPreviewOrientation(const TaggedRecordFile& deviceStore) {
  const auto ids = deviceStore.recordIds("PvOt");
  PreviewOrientation orientation;
  const bool isStored = !ids.empty() && deviceStore.readRecord("PvOt", ids.front(), orientation);
  if (!isStored || !isValidOrientation(orientation)) return std::nullopt;
  return orientation;
}

bool savePreviewOrientation(TaggedRecordFile& deviceStore, const PreviewOrientation& orientation) {
  TaggedRecordFile::Changes changes(deviceStore);
  deviceStore.deleteRecordsInIdRange("PvOt");
  return deviceStore.writeRecord("PvOt", firstId, orientation, "pPreviewOrientation") && changes.save();
}

std::optional<DoubleRect> loadPreviewBox(const TaggedRecordFile& deviceStore, const ScanMode& mode) {
  PreviewBoxRecord record;
  if (!deviceStore.readRecord(previewBoxType, previewBoxId(mode), record)) return std::nullopt;
  const DoubleRect& box = record.box;
  const bool isSound =
      record.version == 1 && std::isfinite(box.x + box.y) && isLength(box.width) && isLength(box.height);
  return isSound ? std::optional(box) : std::nullopt;
}

bool savePreviewBox(TaggedRecordFile& deviceStore, const ScanMode& mode,
                    const std::optional<DoubleRect>& box) {
  const std::int32_t id = previewBoxId(mode);
  if (!box) return deviceStore.deleteRecordsInIdRange(previewBoxType, id, id);
  return deviceStore.writeRecord(previewBoxType, id, PreviewBoxRecord{.box = *box}, "PreviewBox");
}

int loadTdemToolState(const TaggedRecordFile& appStore) {
  return loadToolState(appStore, "Tdem", 1, 3);
}
bool storeTdemToolState(TaggedRecordFile& appStore, int state) {
  return storeToolState(appStore, "Tdem", state);
}
int loadTmffToolState(const TaggedRecordFile& appStore, int last) {
  return loadToolState(appStore, "tmFF", 0, last);
}
bool storeTmffToolState(TaggedRecordFile& appStore, int state) {
  return storeToolState(appStore, "tmFF", state);
}
