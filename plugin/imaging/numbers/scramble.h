#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

/// Combines bytes with a sequence that follows from `seed`; doing it twice restores them.
void scrambleBytes(std::span<std::byte> bytes, std::int32_t seed);
