#include "launcher/module_file.h"

#include <dlfcn.h>

#include <map>

#include "interfaces/pipl.h"
#include "launcher/library_file.h"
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

std::string_view textUpToZero(ByteReader bytes) {
  const std::string_view text = bytes.characters(bytes.size());
  return text.substr(0, text.find('\0'));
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
  return ModuleDescription{.name = textFromBytes(name.characters(name.u8())),
                           .entryPoint = std::string(textUpToZero(property(pipl_key::entryPoint)))};
} catch (const DataError&) {
  return {};
}

std::optional<AcquireModule> inspectAcquireModule(const std::string& path) try {
  LibraryFile library(path);
  const std::vector<std::byte> resource = library.readConstant(piplSymbol);
  ByteReader pipl(resource);
  const auto description = readPipl(pipl.bytes(pipl.u32()));
  if (!description || !library.exportsFunction(description->entryPoint)) return {};
  const std::vector<std::byte> version = library.readConstant(moduleVersionSymbol);
  return AcquireModule{*description, textFromBytes(textUpToZero(ByteReader(version)))};
} catch (const DataError&) {
  return {};
}

AcquireEntryPoint loadAcquireModule(const std::string& path) {
  const auto module = inspectAcquireModule(path);
  void* library = module ? dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL) : nullptr;
  if (!library) return nullptr;
  return reinterpret_cast<AcquireEntryPoint>(dlsym(library, module->description.entryPoint.c_str()));
}
