#pragma once

#include <cstdint>

/// How JPEG files are written; stored as it lies in memory.
struct JPEGOptions {
  std::int16_t version = 1;
  std::int16_t quality = 90;  ///< 1 to 100
  std::uint8_t baseline = 1;
  std::uint8_t optimised = 0;
  std::uint8_t progressive = 0;
  std::uint8_t reserved = 0;

  bool operator==(const JPEGOptions&) const = default;
};
static_assert(sizeof(JPEGOptions) == 8);

/// How JPEG 2000 files are written; stored as it lies in memory.
struct JPEG2000Options {
  std::int16_t version = 1;
  std::uint8_t lossless = 0;
  std::uint8_t reserved = 0;
  std::int32_t lossyMode = 1;  ///< what decides about the size: 1 `quality`, 2 `ratio`, 3 `fileSizeKB`
  std::int32_t quality = 80;   ///< 5 to 100
  std::int32_t ratio = 10;
  std::int32_t fileSizeKB = 1000;

  bool operator==(const JPEG2000Options&) const = default;
};
static_assert(sizeof(JPEG2000Options) == 20);

/// How DCS files are written; stored as it lies in memory.
struct DCSOptions {
  std::int16_t version = 1;
  std::uint8_t multiFile = 0;  ///< a master and a file for each plate
  std::uint8_t reserved = 0;

  bool operator==(const DCSOptions&) const = default;
};
static_assert(sizeof(DCSOptions) == 4);
