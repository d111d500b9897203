#pragma once

#include <array>
#include <cstdint>
#include <utility>

/// Gives the same pseudo-random numbers every time: those of a shift register, mixed by a table.
class ShuffledRandom {
 public:
  ShuffledRandom() {
    for (std::uint32_t& entry : table_) entry = step();
    selector_ = register_;
  }

  std::uint32_t randomInt() {
    selector_ = std::exchange(table_[selector_ % table_.size()], step());
    return selector_ - 1;
  }
  double randomUniform(double low, double high) { return low + randomInt() * (high - low) / 4294967295.0; }

 private:
  std::uint32_t step() { return register_ = (register_ << 1) ^ (register_ >> 31 ? 0xA398655D : 0); }

  std::uint32_t register_ = 0x12345678, selector_;
  std::array<std::uint32_t, 2843> table_;
};
