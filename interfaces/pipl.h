#pragma once

#include <cstddef>
#include <cstdint>

#include "interfaces/acquire.h"

/// The description that a module carries of itself, so that a host knows what it is before calling it: a 16-bit 1, a
/// version (0) and a count, then the properties; all little-endian.
///
/// A module exports it as the symbol `PIPL`.
struct PiplResource {
  std::uint32_t size;
  const std::byte* bytes;
};

inline constexpr char piplSymbol[] = "PIPL";

inline constexpr std::uint32_t piplVendor = hostCode("8BIM");
inline constexpr std::uint32_t acquireModuleKind = hostCode("8BAM");

namespace pipl_key {
inline constexpr std::uint32_t kind = hostCode("kind");
inline constexpr std::uint32_t name = hostCode("name");
inline constexpr std::uint32_t category = hostCode("catg");
inline constexpr std::uint32_t version = hostCode("vers");
inline constexpr std::uint32_t entryPoint = hostCode("wx86");  ///< name of the exported entry point
}  // namespace pipl_key
