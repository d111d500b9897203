#include "settings/frames/found_values.h"

#include "platform/byte_reader.h"

namespace {

std::uint64_t markOf(const FrameSettings& frame, FrameValue value) {
  ByteWriter values;
  if (value == FrameValue::place) {
    values.record(frame.frameRect);
    values.f32(frame.rotationAngle);
  } else {
    values.record(frame.toneBlocks);
    values.record(frame.fixpointPositions);
  }
  return markOfValues(values.written());
}

constexpr std::uint64_t originOf(bool isNegative) {
  return isNegative ? 2 : 1;
}

}  // namespace

std::uint64_t markOfValues(std::span<const std::byte> values) {
  constexpr std::uint64_t start = 0xCBF29CE484222325, factor = 0x100000001B3;
  std::uint64_t mark = start;
  for (const std::byte value : values) mark = (mark ^ std::uint64_t(value)) * factor;
  return mark;
}

void noteFound(FrameSettings& frame, FrameValue value) {
  if (value == FrameValue::place) {
    frame.foundPlaceMark = markOf(frame, value);
  } else {
    frame.foundTonesMark = markOf(frame, value);
    frame.foundTonesOrigin = 0;
  }
}

bool isFound(const FrameSettings& frame, FrameValue value) {
  const std::uint64_t noted = value == FrameValue::place ? frame.foundPlaceMark : frame.foundTonesMark;
  return noted == markOf(frame, value);
}

void noteTonesFoundFor(FrameSettings& frame, bool isNegative) {
  noteFound(frame, FrameValue::tones);
  frame.foundTonesOrigin = originOf(isNegative);
}

bool areTonesFoundFor(const FrameSettings& frame, bool isNegative) {
  return isFound(frame, FrameValue::tones) && frame.foundTonesOrigin == originOf(isNegative);
}
