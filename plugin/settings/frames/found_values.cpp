#include "settings/frames/found_values.h"

#include <algorithm>
#include <cmath>

#include "platform/byte_reader.h"

namespace {

/// A hash (FNV-1a) that is stored, so it must stay the same.
std::uint64_t hashOf(std::span<const std::byte> values) {
  constexpr std::uint64_t start = 0xCBF29CE484222325, factor = 0x100000001B3;
  std::uint64_t hash = start;
  for (const std::byte value : values) hash = (hash ^ std::uint64_t(value)) * factor;
  return hash;
}

std::uint64_t markOf(const FrameSettings& frame, FrameValue value) {
  ByteWriter values;
  if (value == FrameValue::tones) {
    values.record(frame.toneBlocks);
    values.record(frame.fixpointPositions);
    return hashOf(values.written());
  }
  values.record(frame.frameRect);
  values.f32(frame.rotationAngle);
  if (value == FrameValue::film) {
    values.record(frame.filmMakerCode);
    values.i16(frame.filmProfileId);
    values.f32(frame.filmExposure);
    values.u8(frame.filmConversionFlag);
    values.i32(frame.filmMode);
    values.record(frame.filmParameters);
    values.record(frame.filmChannelGains);
  }
  return hashOf(values.written());
}

/// `Frame` may be const.
template <class Frame>
auto& notedMark(Frame& frame, FrameValue value) {
  if (value == FrameValue::film) return frame.filmMeasurementMark;
  return value == FrameValue::place ? frame.foundPlaceMark : frame.foundTonesMark;
}

constexpr std::uint64_t originOf(bool isNegative) {
  return isNegative ? 2 : 1;
}

}  // namespace

void noteFound(FrameSettings& frame, FrameValue value) {
  notedMark(frame, value) = markOf(frame, value);
  if (value == FrameValue::tones) frame.foundTonesOrigin = 0;
}

bool isFound(const FrameSettings& frame, FrameValue value) {
  return notedMark(frame, value) == markOf(frame, value);
}

void noteTonesFoundFor(FrameSettings& frame, bool isNegative) {
  noteFound(frame, FrameValue::tones);
  frame.foundTonesOrigin = originOf(isNegative);
}

bool areTonesFoundFor(const FrameSettings& frame, bool isNegative) {
  return isFound(frame, FrameValue::tones) && wereTonesFoundFor(frame, isNegative);
}

bool wereTonesFoundFor(const FrameSettings& frame, bool isNegative) {
  return frame.foundTonesOrigin == originOf(isNegative);
}

bool isSamePlace(const DoubleRect& a, const DoubleRect& b) {
  constexpr double inches = 1e-5;
  return std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.width - b.width),
                   std::abs(a.height - b.height)}) < inches;
}
