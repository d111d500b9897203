/*
 * Masks are stored as records of a picture's area and a list of rectangles, found by name within a
 * record type. Reading checks a record before it trusts its numbers, and turns damage into an
 * empty result. Two stores work together: the picture's own masks come before those offered, and
 * an empty record in the picture stands for a mask that was missing when it was kept.
 */
#include "colorcorrection/stored_mask.h"

#include <algorithm>

#include "platform/byte_reader.h"

namespace {

constexpr std::uint32_t headerSize = 32, rectangleList = 1;
constexpr std::int32_t firstId = 1, endOfIds = 32768;

/// Far beyond every preview, and small enough for all arithmetic with pixels.
constexpr Rect farthest{-(1 << 24), -(1 << 24), 1 << 24, 1 << 24};

Rect readRect(ByteReader& record) {
  Rect rect;
  record.record(rect);
  return rect;
}

// Damage is reported by DataError, which `readStoredMaskRecord` catches.
StoredMask readMask(ByteReader record) {
  StoredMask mask;
  mask.reference = readRect(record);
  const bool isEmpty =
      mask.reference.left >= mask.reference.right || mask.reference.top >= mask.reference.bottom;
  // Placing a mask divides by the width and height of this area, so neither may be 0.
  if (isEmpty || !rectInsideRect(mask.reference, farthest)) throw DataError("mask without a picture area");
  if (record.u32() != headerSize || record.u32() != rectangleList)
    throw DataError("not a list of rectangles");
  const std::size_t count = record.u32();
  // These two are passed over unchecked, since the region works out its own bounds from the
  // rectangles.
  record.skip(sizeof(std::uint32_t) + sizeof(Rect));  // size and bounds of the list
  // The check comes before the memory is allocated, and divides so that a huge count can't
  // overflow a product. With 16 bytes left, a count of 2 is more than 16 / 16 and is refused.
  // Bytes after the list are ignored.
  if (count > record.remaining() / sizeof(Rect)) throw DataError("list of rectangles is cut off");
  std::vector<Rect> rects(count);
  std::ranges::generate(rects, [&] { return readRect(record); });
  // Rectangles that reach too far are clipped, not refused, to keep later arithmetic in range.
  mask.region = Region(rects) & Region(farthest);
  return mask;
}

}  // namespace

std::vector<std::byte> storedMaskRecord(const StoredMask& mask) {
  const std::vector<Rect> rects = mask.region.rects();
  ByteWriter record;
  record.record(mask.reference);
  // The 32 bytes are the four numbers from here on and the bounds, 4 * 4 + 16.
  record.u32(headerSize);
  record.u32(rectangleList);
  record.u32(std::uint32_t(rects.size()));
  record.u32(std::uint32_t(rects.size() * sizeof(Rect)));
  record.record(mask.region.bounds());
  for (const Rect& rect : rects) record.record(rect);
  return record.take();
}

std::optional<StoredMask> readStoredMaskRecord(std::span<const std::byte> record) try {
  return readMask(ByteReader(record));
} catch (const DataError&) {
  return std::nullopt;
}

std::optional<StoredMask> readStoredMask(const TaggedRecordFile& store, RecordType type,
                                         std::string_view name) {
  const auto id = store.findRecordByName(type, name);
  const auto record = id ? store.readRecord(type, *id) : std::nullopt;
  return record ? readStoredMaskRecord(*record) : std::nullopt;
}

std::optional<StoredMask> findMask(const TaggedRecordFile& picture, const TaggedRecordFile& offered,
                                   std::string_view name) {
  // The name alone decides, so an empty record in the picture hides an offered mask of that name
  // and the result is nothing.
  const bool isOwn = picture.findRecordByName(correctionMaskType, name).has_value();
  return readStoredMask(isOwn ? picture : offered, correctionMaskType, name);
}

bool keepMask(TaggedRecordFile& picture, const TaggedRecordFile& offered, std::string_view name) {
  if (name.empty() || picture.findRecordByName(correctionMaskType, name)) return true;
  const auto id = picture.findFreeRecordId(correctionMaskType, firstId, endOfIds);
  const auto source = offered.findRecordByName(correctionMaskType, name);
  const auto mask = source ? offered.readRecord(correctionMaskType, *source) : std::nullopt;
  // A mask that isn't offered is kept as an empty record, so that a later mask of the same name
  // can't take its place. Without a free id it fails.
  return id && picture.writeRecord(correctionMaskType, *id, mask.value_or(std::vector<std::byte>()), name);
}

std::vector<std::string> listMasks(const TaggedRecordFile& picture, const TaggedRecordFile& offered) {
  std::vector<std::string> names, missing;
  // The picture comes first, so its empty records enter `missing` before an offered mask of the
  // same name is seen. The list thus agrees with what `findMask` would return.
  for (const TaggedRecordFile* store : {&picture, &offered}) {
    for (const std::int32_t id : store->recordIds(correctionMaskType)) {
      std::string name = store->getRecordName(correctionMaskType, id);
      if (std::ranges::count(names, name) + std::ranges::count(missing, name) > 0) continue;
      const bool isThere = store->getRecordSize(correctionMaskType, id).value_or(0) > 0;
      (isThere ? names : missing).push_back(std::move(name));
    }
  }
  return names;
}

bool saveStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name, const StoredMask& mask) {
  // A known name keeps its id and has its record replaced; just a new name needs a free id.
  auto id = store.findRecordByName(type, name);
  if (!id) id = store.findFreeRecordId(type, firstId, endOfIds);
  return id && store.writeRecord(type, *id, storedMaskRecord(mask), name);
}

bool deleteStoredMask(TaggedRecordFile& store, RecordType type, std::string_view name) {
  // No name means no mask, so there is nothing to fail; an unknown name does give false.
  if (name.empty()) return true;
  const auto id = store.findRecordByName(type, name);
  return id && store.deleteRecord(type, *id);
}
