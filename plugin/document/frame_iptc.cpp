#include "document/frame_iptc.h"

#include <sys/stat.h>

#include "cameraraw/camera_raw_reader.h"
#include "imagefiles/image_files.h"
#include "platform/byte_reader.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

constexpr std::int32_t firstIptcId = 128, iptcIdLimit = 65535;
constexpr std::size_t longestRecordName = 63;

/// Tenths of microseconds since 1601, as the store has its times.
std::uint64_t storedTime(const timespec& time) {
  constexpr std::int64_t secondsBefore1970 = 11'644'473'600;
  return std::uint64_t(time.tv_sec + secondsBefore1970) * 10'000'000 + std::uint64_t(time.tv_nsec / 100);
}

std::optional<std::vector<std::byte>> dataOfEntry(std::span<const std::byte> entry,
                                                  const struct stat& file) try {
  constexpr std::size_t versionTimeAndPath = 268;
  ByteReader reader(entry);
  reader.bytes(versionTimeAndPath);
  const std::uint64_t timeLow = reader.u32(), timeHigh = reader.u32();
  const std::uint64_t sizeHigh = reader.u32(), sizeLow = reader.u32();
  if ((timeHigh << 32 | timeLow) != storedTime(file.st_mtim)) return std::nullopt;
  if ((sizeHigh << 32 | sizeLow) != std::uint64_t(file.st_size)) return std::nullopt;
  const auto data = reader.bytes(reader.u32());
  return std::vector(data.begin(), data.end());
} catch (const DataError&) {
  return std::nullopt;
}

std::optional<std::vector<std::byte>> findIptcInStore(const std::string& imagePath) {
  struct stat file {};
  TaggedRecordFile store;
  if (stat(imagePath.c_str(), &file) != 0) return std::nullopt;
  store.openForReading(joinPath(getPrefsFolder(), "BL_IPTC.prf"));
  const std::string name(fittingText(getFileNamePart(imagePath), longestRecordName));
  for (const std::int32_t id : store.recordIds(frameIptcType)) {
    if (store.getRecordName(frameIptcType, id) != name) continue;
    const auto entry = store.readRecord(frameIptcType, id);
    if (auto data = entry ? dataOfEntry(*entry, file) : std::nullopt) return data;
  }
  return std::nullopt;
}

}  // namespace

std::vector<std::byte> findIptcForFile(const std::string& imagePath) {
  if (auto stored = findIptcInStore(imagePath)) return std::move(*stored);
  const auto reader = openImageReader(imagePath, {}, cameraRawOpener());
  if (!reader || !reader->isOpen() || reader->readInfo() != ReaderResult::done) return {};
  return reader->getMetadataBlocks().iptc;
}

void importIptcForCurrentFrame(FrameList& frames, TaggedRecordFile& deviceStore,
                               std::span<const std::byte> data) {
  if (frames.size() != 1 || frames.front().iptcRecordId >= firstIptcId) return;
  const auto id = deviceStore.findFreeRecordId(frameIptcType, firstIptcId, iptcIdLimit);
  if (data.empty() || !id) return;
  if (deviceStore.writeRecord(frameIptcType, *id, data, "IPTC_" + std::to_string(*id))) {
    frames.front().iptcRecordId = *id;
  }
}

std::vector<std::byte> readFrameIptc(const FrameSettings& frame, const TaggedRecordFile& deviceStore) {
  if (frame.iptcRecordId < firstIptcId) return {};
  return deviceStore.readRecord(frameIptcType, frame.iptcRecordId).value_or(std::vector<std::byte>());
}
