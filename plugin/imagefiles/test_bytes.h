#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/byte_reader.h"

/// Numbers as they lie in memory, one behind the other.
template <class... Values>
std::vector<std::byte> packed(Values... values) {
  ByteWriter out;
  (out.value(values), ...);
  return out.take();
}

inline std::string textOf(std::span<const std::byte> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
