/*
 * Copies bytes into a string for comparisons in tests, zero bytes included.
 */
#pragma once

#include <span>
#include <string>
#include <vector>

#include "imagefiles/bytes_of.h"

inline std::string textOf(std::span<const std::byte> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
