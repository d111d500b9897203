#include "imagefiles/tiff/lzw_decoder.h"

#include <algorithm>
#include <cstring>

#include "platform/byte_reader.h"

namespace {

constexpr std::size_t clearCode = 256, endCode = 257, firstTextCode = 258, mostCodes = 4096;
constexpr int shortestCode = 9, longestCode = 12;
constexpr std::size_t portion = 1 << 15;  ///< decoded at a time; small enough to stay in the cache
constexpr std::size_t chunk = 16;         ///< copied at once; most strings are shorter

}  // namespace

LzwDecoder::LzwDecoder(MoreBytes more) : more_(std::move(more)), decoded_(clearCode), texts_(mostCodes) {
  for (std::size_t code = 0; code < clearCode; ++code) {
    decoded_[code] = std::byte(code);
    texts_[code] = {std::uint32_t(code), 1};
  }
}

void LzwDecoder::startAnew() {
  startsAnew_ = false;
  decodedSize_ = taken_ = clearCode;
  textCount_ = firstTextCode;
  textsEnd_ = std::size_t(-1);
  codeWidth_ = shortestCode;
}

std::size_t LzwDecoder::read(std::span<std::byte> out) {
  std::size_t done = 0;
  while (done < out.size() && decodeMore()) {
    const std::size_t count = std::min(decodedSize_ - taken_, out.size() - done);
    std::memcpy(out.data() + done, decoded_.data() + taken_, count);
    taken_ += count;
    done += count;
  }
  return done;
}

std::size_t LzwDecoder::skip(std::size_t count) {
  std::size_t done = 0;
  while (done < count && decodeMore()) {
    const std::size_t passed = std::min(decodedSize_ - taken_, count - done);
    taken_ += passed;
    done += passed;
  }
  return done;
}

/// Makes sure that there is something to take; false at the end.
bool LzwDecoder::decodeMore() {
  while (taken_ == decodedSize_ && !atEnd_) {
    if (startsAnew_) startAnew();
    // When there is no room for more strings, nothing that follows is needed again.
    decodedSize_ = taken_ = std::min(decodedSize_, textsEnd_);
    decodeCodes();
  }
  return taken_ < decodedSize_;
}

/// Goes on to the next clear code, the end, or until a portion is decoded.
///
/// Every code adds a string to the table: its own and the first byte of the next one. These bytes lie side by
/// side in what has been decoded, so the table only has to say where.
void LzwDecoder::decodeCodes() {
  const std::size_t target = decodedSize_ + portion;
  decoded_.resize(std::max(decoded_.size(), target + mostCodes + chunk));
  // Everything that changes is kept in local variables, which the compiler needn't store after every byte.
  std::byte* const decoded = decoded_.data();
  Text* const texts = texts_.data();
  std::size_t size = decodedSize_, textCount = textCount_;
  Bits bits = bits_;
  int width = codeWidth_;
  while (size < target) {
    if (bits.count < width) fill(bits);
    std::size_t code = endCode;
    if (bits.count >= width) {
      bits.count -= width;
      code = bits.value >> bits.count & ((std::size_t(1) << width) - 1);
    }
    if (code == clearCode || code == endCode) {
      startsAnew_ = code == clearCode;
      atEnd_ = code == endCode;
      break;
    }
    if (code >= textCount) throw DataError("LZW code without a string");
    const auto [position, length] = texts[code];
    std::byte start[chunk];
    std::memcpy(start, decoded + position, chunk);
    std::memcpy(decoded + size, start, chunk);
    if (length > chunk) std::memcpy(decoded + size + chunk, decoded + position + chunk, length - chunk);
    // The last byte of the newest string is the first one written here.
    decoded[size + length - 1] = decoded[position + length - 1];
    if (textCount < mostCodes) {
      texts[textCount++] = {std::uint32_t(size), length + 1};
      if (textCount == std::size_t(1) << width && width < longestCode) ++width;
      if (textCount == mostCodes) textsEnd_ = size + length + 1;
    }
    size += length;
  }
  decodedSize_ = size;
  textCount_ = textCount;
  bits_ = bits;
  codeWidth_ = width;
}

/// Adds enough for the longest code unless the data end.
void LzwDecoder::fill(Bits& bits) {
  while (bits.count < longestCode) {
    if (packedPosition_ == packed_.size()) {
      packed_ = more_();
      packedPosition_ = 0;
      if (packed_.empty()) return;
    }
    std::uint32_t next;
    if (packed_.size() - packedPosition_ >= sizeof next) {
      std::memcpy(&next, packed_.data() + packedPosition_, sizeof next);
      packedPosition_ += sizeof next;
      bits.value = bits.value << 32 | inByteOrder(next, ByteOrder::big);
      bits.count += 32;
    } else {
      bits.value = bits.value << 8 | std::to_integer<std::uint64_t>(packed_[packedPosition_++]);
      bits.count += 8;
    }
  }
}
