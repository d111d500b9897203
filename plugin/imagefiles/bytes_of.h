#pragma once

#include <cstddef>
#include <vector>

#include "platform/byte_reader.h"

/// The numbers one after the other, little-endian, each as wide as its type.
template <class... Values>
std::vector<std::byte> bytesOf(Values... values) {
  ByteWriter bytes;
  (bytes.value(values), ...);
  return bytes.take();
}
