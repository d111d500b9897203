#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/geometry.h"

class TaggedRecordFile;

/// How a brush weighs its pixels, whatever its size.
struct BrushTip {
  int shape = 3;      ///< 1 to 15
  int spread = 24;    ///< of shape 4, in tenths
  int opacity = 100;  ///< percent

  bool operator==(const BrushTip&) const = default;
};

/// One dab: the top left corners of the brush and of what it copies.
struct ClonePoint {
  Point target, source;

  bool operator==(const ClonePoint&) const = default;
};

struct CloneStroke {
  int width = 0, height = 0;
  BrushTip tip = {};
  bool autoTexture = false;
  std::vector<ClonePoint> points = {};

  bool operator==(const CloneStroke&) const = default;
};

/// The brush in the user's hand, as the user sees it.
struct CloneBrush {
  float width = 0.2F, height = 0.2F;  ///< inches
  BrushTip tip = {};
  bool autoTexture = false;

  bool operator==(const CloneBrush&) const = default;
};

/// A frame's retouching. It is kept as strokes, never as pixels, so it follows every other correction and any
/// size. Strokes count in `unitsPerInch` from the corner of `frame`, in the picture as the file has it.
struct CloneRecord {
  DoubleRect frame = {}, picture = {};  ///< inches
  std::int32_t unitsPerInch = 1200;
  CloneBrush brush = {};
  Point brushPixels = {};  ///< its width and height on the preview
  std::vector<CloneStroke> strokes = {};

  bool operator==(const CloneRecord&) const = default;
};

std::vector<std::byte> serializeCloneStrokes(const CloneRecord& record);
/// It gives nothing when the head is damaged. The strokes before a damaged one are kept.
std::optional<CloneRecord> parseCloneStrokes(std::span<const std::byte> bytes);

/// The same pixels have `scale` times the inches by now.
void scaleCloneRecord(CloneRecord& record, double scale);

// In the picture's store, by a frame's `cloneRecordId`.

std::optional<CloneRecord> readCloneRecord(const TaggedRecordFile& store, std::int32_t id);
/// Returns the id, a free one when `id` names no record; nothing when the store refuses.
std::optional<std::int32_t> writeCloneRecord(TaggedRecordFile& store, std::int32_t id,
                                             const CloneRecord& record);
void deleteCloneRecord(TaggedRecordFile& store, std::int32_t id);

inline constexpr char cloneRecordType[] = "PCLF";
