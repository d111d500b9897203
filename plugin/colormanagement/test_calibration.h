#pragma once

#include <vector>

#include "platform/byte_reader.h"

// For tests: the contents of calibration files.

struct CalibrationFileOptions {
  ByteOrder order = ByteOrder::little;
  int version = 2, patchValues = 1584, patchRows = 13, gridNodes = 33;
};

/// A calibration that inverts green and makes everything else half as bright.
inline std::vector<std::byte> calibrationFile(const CalibrationFileOptions& options) {
  constexpr int one = 1 << 30;
  ByteWriter file(options.order);
  const auto repeat = [&](int count, std::int32_t value) {
    for (int i = 0; i < count; ++i) file.i32(value);
  };
  file.u16(std::uint16_t(options.order));
  file.i16(std::int16_t(options.version));
  file.i32(72), file.i32(88), file.i32(options.patchValues);
  for (int i = 0; i < 72 + 88 + 1584; ++i) file.i16(std::int16_t(i % 256));
  if (options.version != 2) return file.take();

  file.i16(3), file.i16(3), file.i16(std::int16_t(options.patchRows)), file.i16(22);
  file.u8(1), file.u8(0), file.u8(1), file.u8(1);
  for (int i = 0; i < 286; ++i) {
    file.u8(1), file.zeros(3);
    repeat(6, i << 20);
  }
  repeat(2 * 858, one / 4);
  file.i16(3), file.i16(std::int16_t(options.gridNodes));
  for (int i = 0; i < 33 * 33 * 33; ++i) {
    file.i32(one / 64 * (i / 1089)), file.i32(one - one / 32 * (i / 33 % 33)), file.i32(one / 64 * (i % 33));
  }
  for (int i = 0; i < 2; ++i) {
    file.u8(1), file.zeros(3);
    repeat(6, 1 << 24);
  }
  repeat(6, one / 2);
  return file.take();
}
