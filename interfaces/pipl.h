#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "interfaces/acquire.h"
#include "platform/byte_reader.h"

/// Makes a name visible to the program that loads a module.
#define BL_EXPORT extern "C" __attribute__((visibility("default")))

/// The description that a module carries of itself, so that a host knows what it is before calling it: a
/// 16-bit 1, a version (0) and a count, then the properties; all little-endian.
///
/// A module exports it as the symbol `PIPL`.
struct PiplResource {
  std::uint32_t size;
  const std::byte* bytes;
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
inline std::vector<std::byte> makePipl(std::string_view name, std::string_view category,
                                       std::string_view entryPoint) {
  ByteWriter pipl;
  pipl.u16(1);
  pipl.u32(0);
  pipl.u32(5);
  const auto property = [&](std::uint32_t key, const ByteWriter& data) {
    const std::size_t padding = -data.size() % 4;
    pipl.u32(piplVendor);
    pipl.u32(key);
    pipl.u32(0);
    pipl.u32(static_cast<std::uint32_t>(data.size() + padding));
    pipl.bytes(data.written());
    pipl.zeros(padding);
  };
  const auto number = [](std::uint32_t value) {
    ByteWriter data;
    data.u32(value);
    return data;
  };
  const auto shortText = [](std::string_view text) {
    ByteWriter data;
    data.u8(static_cast<std::uint8_t>(text.size()));
    data.characters(text);
    return data;
  };
  ByteWriter entry;
  entry.characters(entryPoint);
  entry.u8(0);

  property(pipl_key::kind, number(acquireModuleKind));
  property(pipl_key::name, shortText(name));
  property(pipl_key::category, shortText(category));
  property(pipl_key::version, number(0x00040000));
  property(pipl_key::entryPoint, entry);
  return pipl.take();
}
