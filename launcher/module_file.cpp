#include "launcher/module_file.h"

#include <dlfcn.h>

#include <map>

#include "interfaces/pipl.h"
#include "platform/byte_reader.h"
#include "platform/text.h"

namespace {

/// The first property of each key.
std::map<std::uint32_t, std::span<const std::byte>> readPiplProperties(std::span<const std::byte> pipl) {
  std::map<std::uint32_t, std::span<const std::byte>> properties;
  ByteReader reader(pipl);
  reader.skip(2);
  reader.skip(4);
  for (std::uint32_t left = reader.u32(); left > 0; --left) {
    const std::uint32_t vendor = reader.u32(), key = reader.u32();
    reader.skip(4);
    const std::uint32_t size = reader.u32();
    const auto data = reader.bytes(size);
    if (vendor == piplVendor) properties.emplace(key, data);
    if (left > 1) reader.skip(-size % 4);
  }
  return properties;
}

}  // namespace

std::optional<ModuleDescription> readPipl(std::span<const std::byte> pipl) try {
  const auto properties = readPiplProperties(pipl);
  const auto property = [&](std::uint32_t key) {
    const auto found = properties.find(key);
    if (found == properties.end()) throw DataError("a property is missing");
    return ByteReader(found->second);
  };
  if (property(pipl_key::kind).u32() != acquireModuleKind) return {};

  ByteReader name = property(pipl_key::name);
  ByteReader entryPoint = property(pipl_key::entryPoint);
  const std::string_view entryName = entryPoint.characters(entryPoint.size());
  return ModuleDescription{.name = textFromBytes(name.characters(name.u8())),
                           .entryPoint = std::string(entryName.substr(0, entryName.find('\0')))};
} catch (const DataError&) {
  return {};
}

std::optional<AcquireModule> loadAcquireModule(const std::string& path) {
  void* library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
  if (!library) return {};
  const auto* pipl = static_cast<const PiplResource*>(dlsym(library, piplSymbol));
  if (!pipl) return {};
  const auto description = readPipl({pipl->bytes, pipl->size});
  if (!description) return {};
  const auto entryPoint =
      reinterpret_cast<AcquireEntryPoint>(dlsym(library, description->entryPoint.c_str()));
  if (!entryPoint) return {};
  const auto* version = static_cast<const char*>(dlsym(library, moduleVersionSymbol));
  return AcquireModule{description->name, version ? version : "", entryPoint};
}
