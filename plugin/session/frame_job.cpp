#include "session/frame_job.h"

#include "settings/frames/frame_list.h"

namespace {

constexpr RecordType counterType = "FCNT", batchType = "Batc", silenceType = "BatS";
constexpr std::int32_t printCounterId = 16000, filmCounterId = 17000, flagId = 1;

}  // namespace

std::optional<int> nextFrameOfJob(const TaggedRecordFile& deviceStore) {
  for (const std::int32_t id : {printCounterId, filmCounterId}) {
    std::int16_t frameId = 0;
    if (deviceStore.readRecord(counterType, id, frameId)) return frameId - firstFrameId;
  }
  return std::nullopt;
}

bool setNextFrameOfJob(TaggedRecordFile& deviceStore, const ScanMode& mode, int frame) {
  return deviceStore.writeRecord(counterType, mode.transparency ? filmCounterId : printCounterId,
                                 std::int16_t(firstFrameId + frame), "FrameCount");
}

void clearFrameJob(TaggedRecordFile& deviceStore) {
  deviceStore.deleteRecordsInIdRange(counterType);
}

bool setBatchFlag(TaggedRecordFile& appStore) {
  return appStore.writeRecord(batchType, flagId, std::uint8_t{1}, "");
}

void clearBatchFlag(TaggedRecordFile& appStore) {
  appStore.deleteRecord(batchType, flagId);
}

bool loadBatchEndSound(const TaggedRecordFile& appStore) {
  return !appStore.getRecordSize(silenceType, flagId);
}

void saveBatchEndSound(TaggedRecordFile& appStore, bool plays) {
  if (plays) {
    appStore.deleteRecord(silenceType, flagId);
  } else {
    appStore.writeRecord(silenceType, flagId, std::uint8_t{0}, "");
  }
}
