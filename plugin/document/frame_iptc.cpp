#include "document/frame_iptc.h"

#include <algorithm>

#include "cameraraw/camera_raw_reader.h"
#include "document/iptc_store.h"
#include "imagefiles/image_files.h"

namespace {

constexpr std::int32_t firstIptcId = 128, iptcIdLimit = 65535;

}  // namespace

std::vector<std::byte> findIptcForFile(const std::string& imagePath) {
  if (auto stored = IptcStore().find(imagePath)) return std::move(*stored);
  const auto reader = openImageReader(imagePath, {}, cameraRawOpener());
  if (!reader || !reader->isOpen() || reader->readInfo() != ReaderResult::done) return {};
  return reader->getMetadataBlocks().iptc;
}

void importIptcForCurrentFrame(FrameList& frames, TaggedRecordFile& deviceStore,
                               std::span<const std::byte> data) {
  if (frames.size() == 1 && frames.front().iptcRecordId < firstIptcId && !data.empty())
    writeFrameIptc(frames.front(), frames, deviceStore, data);
}

bool writeFrameIptc(FrameSettings& frame, const FrameList& frames, TaggedRecordFile& deviceStore,
                    std::span<const std::byte> data) {
  const bool hasOwnRecord = frame.iptcRecordId >= firstIptcId &&
                            std::ranges::count(frames, frame.iptcRecordId, &FrameSettings::iptcRecordId) <= 1;
  const auto id = hasOwnRecord ? frame.iptcRecordId
                               : deviceStore.findFreeRecordId(frameIptcType, firstIptcId, iptcIdLimit);
  if (!id || !deviceStore.writeRecord(frameIptcType, *id, data, "IPTC_" + std::to_string(*id))) return false;
  frame.iptcRecordId = *id;
  return true;
}

std::vector<std::byte> readFrameIptc(const FrameSettings& frame, const TaggedRecordFile& deviceStore) {
  if (frame.iptcRecordId < firstIptcId) return {};
  return deviceStore.readRecord(frameIptcType, frame.iptcRecordId).value_or(std::vector<std::byte>());
}
