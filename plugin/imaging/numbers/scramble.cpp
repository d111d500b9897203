#include "imaging/numbers/scramble.h"

#include <random>

void scrambleBytes(std::span<std::byte> bytes, std::int32_t seed) {
  std::minstd_rand0 sequence{std::uint32_t(seed)};
  for (std::byte& byte : bytes) byte ^= std::byte(sequence() & 0xff);
}
