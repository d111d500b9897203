#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "interfaces/acquire.h"

/// Makes a name visible to the program that loads a module.
#define BL_EXPORT extern "C" __attribute__((visibility("default")))

/// The description that a module carries of itself, so that a host knows what it is before calling it: a
/// 16-bit 1, a version (0) and a count, then the properties; all little-endian.
///
/// A module exports it as the constant `PIPL`, which a host reads from the file without running any of its
/// code.
struct PiplResource {
  std::uint32_t size = 0;
  std::array<std::byte, 1020> bytes{};
};

inline constexpr char piplSymbol[] = "PIPL";

/// A module may export the version of its file as a text under this name: `const char MODULE_VERSION[]`.
inline constexpr char moduleVersionSymbol[] = "MODULE_VERSION";

inline constexpr std::uint32_t piplVendor = hostCode("8BIM");
inline constexpr std::uint32_t acquireModuleKind = hostCode("8BAM");

namespace pipl_key {
inline constexpr std::uint32_t kind = hostCode("kind");
inline constexpr std::uint32_t name = hostCode("name");
inline constexpr std::uint32_t category = hostCode("catg");
inline constexpr std::uint32_t version = hostCode("vers");
inline constexpr std::uint32_t entryPoint = hostCode("wx86");  ///< name of the exported entry point
}  // namespace pipl_key

/// The description of an acquire module; the texts have at most 255 characters.
constexpr PiplResource makePipl(std::string_view name, std::string_view category,
                                std::string_view entryPoint) {
  PiplResource pipl;
  const auto number = [&](std::size_t value, int bytes = 4) {
    for (int i = 0; i < bytes; ++i) pipl.bytes[pipl.size++] = std::byte(value >> 8 * i & 0xFF);
  };
  const auto startProperty = [&](std::uint32_t key, std::size_t size) {
    number(piplVendor);
    number(key);
    number(0);
    number(size);
  };
  const auto numberProperty = [&](std::uint32_t key, std::uint32_t value) {
    startProperty(key, sizeof value);
    number(value);
  };
  // A text has its length before it or a zero behind it.
  const auto textProperty = [&](std::uint32_t key, std::string_view text, bool startsWithLength) {
    const auto paddedSize = std::uint32_t(text.size() + 4) / 4 * 4;
    startProperty(key, paddedSize);
    const std::uint32_t end = pipl.size + paddedSize;
    if (startsWithLength) number(text.size(), 1);
    for (const char character : text) number(std::uint8_t(character), 1);
    pipl.size = end;
  };

  number(1, 2);
  number(0);
  number(5);
  numberProperty(pipl_key::kind, acquireModuleKind);
  textProperty(pipl_key::name, name, true);
  textProperty(pipl_key::category, category, true);
  numberProperty(pipl_key::version, 0x00040000);
  textProperty(pipl_key::entryPoint, entryPoint, false);
  return pipl;
}
