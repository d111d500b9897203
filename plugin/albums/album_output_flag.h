#pragma once

#include <cstdint>

#include "settings/stores/record_store.h"

// A picture's store says whether it was opened from its album. The save dialogs begin in that album then, and
// the light table comes back after saving.

inline constexpr RecordType albumOutputType = "Albm";

inline bool readAlbumOutputFlag(const TaggedRecordFile& deviceStore) {
  std::uint8_t flag = 0;
  return deviceStore.readRecord(albumOutputType, 1, flag) && flag != 0;
}

inline bool writeAlbumOutputFlag(TaggedRecordFile& deviceStore, bool isFromAlbum) {
  return deviceStore.writeRecord(albumOutputType, 1, std::uint8_t(isFromAlbum), "");
}
