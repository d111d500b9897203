#pragma once

#include <optional>
#include <string_view>

#include "imaging/geometry/region.h"
#include "settings/stores/record_store.h"

/// A selection mask that the user drew, as it is kept in a store: upright, whatever the preview's
/// orientation.
struct StoredMask {
  Rect reference;  ///< the picture's area on the preview where the mask was drawn
  Region region;

  bool operator==(const StoredMask&) const = default;
};

/// Red-eye masks are in the store of the picture, all others in that of the application.
constexpr RecordType correctionMaskType{"MASK"}, redEyeMaskType{"MRER"};

std::vector<std::byte> storedMaskRecord(const StoredMask& mask);
/// A damaged record gives nothing.
std::optional<StoredMask> readStoredMaskRecord(std::span<const std::byte> record);

/// It gives nothing when there is no such mask or its record is damaged.
std::optional<StoredMask> readStoredMask(const TaggedRecordFile& store, RecordType type,
                                         std::string_view name);
/// Replaces the mask of that name, or adds it under the lowest free id from 1 on.
bool saveStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name, const StoredMask& mask);
/// It answers false when there is no such mask; an empty name needs none.
bool deleteStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name);
