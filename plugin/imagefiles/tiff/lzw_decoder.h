#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

/// Decodes the LZW data of one TIFF strip, as much at a time as is asked for.
class LzwDecoder {
 public:
  /// Delivers the next packed bytes; none at the end.
  using MoreBytes = std::function<std::vector<std::byte>()>;

  explicit LzwDecoder(MoreBytes more);

  /// The number of bytes that were there. Throws `DataError` when the codes make no sense.
  std::size_t read(std::span<std::byte> out);
  std::size_t skip(std::size_t count);

 private:
  /// A string that codes stand for, as a part of `decoded_`.
  struct Text {
    std::uint32_t position, length;
  };
  /// Bits that have been taken from `packed_`, the next one on top.
  struct Bits {
    std::uint64_t value = 0;
    int count = 0;
  };

  bool decodeMore();
  void startAnew();
  void decodeCodes();
  void fill(Bits& bits);

  MoreBytes more_;
  std::vector<std::byte> packed_;
  std::size_t packedPosition_ = 0;
  Bits bits_;

  /// All single bytes, and behind them what has been decoded since the last clear code.
  std::vector<std::byte> decoded_;
  std::size_t decodedSize_ = 0, taken_ = 0;
  std::vector<Text> texts_;
  std::size_t textCount_ = 0;
  std::size_t textsEnd_ = 0;  ///< in `decoded_`, once there is no room for more of them
  int codeWidth_ = 0;
  bool startsAnew_ = true, atEnd_ = false;
};
