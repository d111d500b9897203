#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "imaging/geometry/region.h"
#include "settings/stores/record_store.h"

/// A selection mask that the user drew, as it is kept in a store: upright, whatever the preview's
/// orientation.
struct StoredMask {
  Rect reference;  ///< the picture's area on the preview where the mask was drawn
  Region region;

  bool operator==(const StoredMask&) const = default;
};

/// A picture has its masks in its own store, so nobody changes them for another. The store of the application
/// offers masks for corrections that were drawn on any picture.
constexpr RecordType correctionMaskType{"MASK"}, redEyeMaskType{"MRER"};

std::vector<std::byte> storedMaskRecord(const StoredMask& mask);
/// A damaged record gives nothing.
std::optional<StoredMask> readStoredMaskRecord(std::span<const std::byte> record);

/// It gives nothing when there is no such mask or its record is damaged.
std::optional<StoredMask> readStoredMask(const TaggedRecordFile& store, RecordType type,
                                         std::string_view name);
/// The correction mask of that name: the picture's own, or else the one on offer.
std::optional<StoredMask> findMask(const TaggedRecordFile& picture, const TaggedRecordFile& offered,
                                   std::string_view name);
/// From now on the picture has the mask for itself, and one that is missing stays missing. Without a change
/// nothing is written.
bool keepMask(TaggedRecordFile& picture, const TaggedRecordFile& offered, std::string_view name);
/// The names of all masks that `findMask` finds, the picture's own first.
std::vector<std::string> listMasks(const TaggedRecordFile& picture, const TaggedRecordFile& offered);

/// Replaces the mask of that name, or adds it under the lowest free id from 1 on.
bool saveStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name, const StoredMask& mask);
/// It answers false when there is no such mask; an empty name needs none.
bool deleteStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name);
