/*
 * Turns clone strokes into the bytes of a record and back, rescales them, and keeps them in a
 * record store. The bytes are a head of 90, then for each stroke 26 and another 24 per point. Each
 * writer has a reader that must take the same fields in the same order, with height before width.
 * The head is checked strictly, because without a valid frame and unit no stroke can be placed;
 * after it, reading keeps each complete stroke until the data fail.
 */
#include "retouch/clone/clone_record.h"

#include <cmath>
#include <string>

#include "platform/byte_reader.h"
#include "settings/stores/record_store.h"

namespace {

constexpr std::int32_t recordIdLimit = 32767;
// Four coordinates of 4 bytes, and the 8 bytes of colour offsets.
constexpr std::size_t pointBytes = 24;
/// Behind each point stand offsets for its colours, which no brush of ours has.
constexpr std::size_t colorOffsetBytes = 8;
constexpr std::size_t reservedStrokeBytes = 8;

// These six bytes appear both in the head and in every stroke, so a change here moves everything
// behind them.
void writeTip(ByteWriter& out, const BrushTip& tip, bool autoTexture) {
  out.u8(0);  // automatic colour
  out.u8(autoTexture);
  out.u8(std::uint8_t(tip.opacity));
  out.u8(std::uint8_t(tip.spread));
  out.u8(std::uint8_t(tip.shape));
  out.u8(0);
}

void readTip(ByteReader& in, BrushTip& tip, bool& autoTexture) {
  in.skip(1);
  autoTexture = in.u8() != 0;
  // A byte can hold up to 255, and an opacity above 100 would push weights past what a mask byte
  // holds.
  tip.opacity = std::min<int>(in.u8(), 100);
  tip.spread = in.u8();
  // Any number passes here; a shape that doesn't exist gets an empty mask, and its stroke is
  // skipped when painting.
  tip.shape = in.u8();
  in.skip(1);
}

void writeStroke(ByteWriter& out, const CloneStroke& stroke) {
  out.u16(std::uint16_t(stroke.height));
  out.u16(std::uint16_t(stroke.width));
  writeTip(out, stroke.tip, stroke.autoTexture);
  out.i32(std::int32_t(stroke.points.size()));
  // The count stands twice; the reader uses the first and skips the second.
  out.i32(std::int32_t(stroke.points.size()));
  out.zeros(reservedStrokeBytes);
  for (const ClonePoint& point : stroke.points) {
    out.record(point);
    out.zeros(colorOffsetBytes);
  }
}

CloneStroke readStroke(ByteReader& in) {
  CloneStroke stroke;
  stroke.height = in.u16();
  stroke.width = in.u16();
  readTip(in, stroke.tip, stroke.autoTexture);
  const std::size_t count = in.u32();
  in.skip(sizeof(std::int32_t) + reservedStrokeBytes);
  // The bytes are claimed before the vector grows, so a damaged count such as 0x7F000002 fails as
  // missing data instead of asking for gigabytes of memory.
  ByteReader points(in.bytes(count * pointBytes));
  stroke.points.resize(count);
  for (ClonePoint& point : stroke.points) {
    points.record(point);
    points.skip(colorOffsetBytes);
  }
  return stroke;
}

CloneRecord readHead(ByteReader& in) {
  CloneRecord record;
  in.record(record.frame);
  in.record(record.picture);
  record.unitsPerInch = in.i32();
  record.brushPixels.y = in.u16();
  record.brushPixels.x = in.u16();
  readTip(in, record.brush.tip, record.brush.autoTexture);
  record.brush.width = in.f32();
  record.brush.height = in.f32();

  const auto isFinite = [](const DoubleRect& rect) {
    // One infinity or NaN spoils the whole sum, so a single test covers all four numbers.
    return std::isfinite(rect.x + rect.y + rect.width + rect.height);
  };
  if (!isFinite(record.frame) || record.frame.width <= 0 || record.frame.height <= 0 ||
      record.unitsPerInch <= 0)
    throw DataError("clone strokes lie nowhere");
  // Unlike the frame, these two aren't needed to place strokes, so defaults replace them and the
  // strokes survive.
  if (!isFinite(record.picture)) record.picture = {};
  if (!std::isfinite(record.brush.width + record.brush.height)) record.brush = {};
  return record;
}

}  // namespace

std::vector<std::byte> serializeCloneStrokes(const CloneRecord& record) {
  ByteWriter out;
  out.i32(std::int32_t(record.strokes.size()));
  out.record(record.frame);
  out.record(record.picture);
  out.i32(record.unitsPerInch);
  out.u16(std::uint16_t(record.brushPixels.y));
  out.u16(std::uint16_t(record.brushPixels.x));
  writeTip(out, record.brush.tip, record.brush.autoTexture);
  out.f32(record.brush.width);
  out.f32(record.brush.height);
  for (const CloneStroke& stroke : record.strokes) writeStroke(out, stroke);
  return out.take();
}

std::optional<CloneRecord> parseCloneStrokes(std::span<const std::byte> bytes) {
  // Declared outside the `try` so that it outlives a failure: it is still empty if the head
  // throws, and otherwise holds the strokes completed so far. A negative count simply yields no
  // strokes.
  std::optional<CloneRecord> record;
  try {
    ByteReader in(bytes);
    const std::int32_t count = in.i32();
    record = readHead(in);
    while (std::ssize(record->strokes) < count) record->strokes.push_back(readStroke(in));
  } catch (const DataError&) {
    // What has been read is sound.
  }
  return record;
}

// `unitsPerInch` stays, so the strokes' numbers must grow with the inches: at a scale of 2, 100
// units become 200.
void scaleCloneRecord(CloneRecord& record, double scale) {
  const auto scaled = [=](int units) { return int(std::lround(std::clamp(units * scale, -1e9, 1e9))); };
  for (DoubleRect* rect : {&record.frame, &record.picture})
    *rect = {rect->x * scale, rect->y * scale, rect->width * scale, rect->height * scale};
  record.brush.width = float(record.brush.width * scale);
  record.brush.height = float(record.brush.height * scale);
  for (CloneStroke& stroke : record.strokes) {
    stroke.width = scaled(stroke.width);
    stroke.height = scaled(stroke.height);
    for (ClonePoint& point : stroke.points)
      for (Point* place : {&point.target, &point.source}) *place = {scaled(place->x), scaled(place->y)};
  }
}

std::optional<CloneRecord> readCloneRecord(const TaggedRecordFile& store, std::int32_t id) {
  const auto bytes = id >= firstUserRecordId ? store.readRecord(cloneRecordType, id) : std::nullopt;
  return bytes ? parseCloneStrokes(*bytes) : std::nullopt;
}

std::optional<std::int32_t> writeCloneRecord(TaggedRecordFile& store, std::int32_t id,
                                             const CloneRecord& record) {
  // An id below the first user id means that the frame has no record yet. `used` stays empty if no
  // id is free, so it must be tested before it is dereferenced.
  const auto used = id >= firstUserRecordId
                        ? id
                        : store.findFreeRecordId(cloneRecordType, firstUserRecordId, recordIdLimit);
  const std::vector<std::byte> bytes = serializeCloneStrokes(record);
  if (!used ||
      !store.writeRecord(cloneRecordType, *used, std::span(bytes), "PixelCloning_" + std::to_string(*used)))
    return {};
  return used;
}

void deleteCloneRecord(TaggedRecordFile& store, std::int32_t id) {
  // A record that stays behind is named by no frame, and does no harm.
  if (id >= firstUserRecordId) store.deleteRecord(cloneRecordType, id);
}
