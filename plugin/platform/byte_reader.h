#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/data_error.h"

template <class Value>
concept Arithmetic = std::is_arithmetic_v<Value>;

/// A type whose bytes may be copied to and from a file as they lie in memory.
template <class Record>
concept PlainRecord = std::is_trivially_copyable_v<Record>;

static_assert(std::endian::native == std::endian::little, "records are written as they lie in memory");

/// Byte order of multi-byte values; the values are the marks at the start of a TIFF file.
enum class ByteOrder : std::uint16_t { little = 0x4949, big = 0x4D4D };

template <Arithmetic Value>
Value inByteOrder(Value value, ByteOrder order) {
  if (order == ByteOrder::little || sizeof(Value) == 1) return value;
  std::byte bytes[sizeof(Value)];
  std::memcpy(bytes, &value, sizeof value);
  for (std::size_t i = 0; i < sizeof value / 2; ++i) std::swap(bytes[i], bytes[sizeof value - 1 - i]);
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

/// Reads values from foreign bytes; every read is checked and throws `DataError` past the end.
class ByteReader {
 public:
  explicit ByteReader(std::span<const std::byte> bytes, ByteOrder order = ByteOrder::little)
      : all_(bytes), order_(order) {}

  std::uint8_t u8() { return value<std::uint8_t>(); }
  std::uint16_t u16() { return value<std::uint16_t>(); }
  std::uint32_t u32() { return value<std::uint32_t>(); }
  std::uint64_t u64() { return value<std::uint64_t>(); }
  std::int16_t i16() { return value<std::int16_t>(); }
  std::int32_t i32() { return value<std::int32_t>(); }
  float f32() { return value<float>(); }
  double f64() { return value<double>(); }

  template <Arithmetic Value>
  Value value() {
    Value taken;
    std::memcpy(&taken, bytes(sizeof taken).data(), sizeof taken);
    return inByteOrder(taken, order_);
  }

  /// Fills a record that lies in the bytes as it does in memory.
  template <PlainRecord Record>
  void record(Record& out) {
    std::memcpy(&out, bytes(sizeof out).data(), sizeof out);
  }

  std::span<const std::byte> bytes(std::size_t count) {
    if (count > remaining()) throw DataError("record is cut off");
    auto taken = all_.subspan(position_, count);
    position_ += count;
    return taken;
  }

  /// `count` characters as they are; the text may contain zero bytes.
  std::string_view characters(std::size_t count) {
    auto taken = bytes(count);
    return {reinterpret_cast<const char*>(taken.data()), taken.size()};
  }

  void skip(std::size_t count) { bytes(count); }

  void seek(std::size_t position) {
    if (position > all_.size()) throw DataError("offset lies outside the data");
    position_ = position;
  }

  std::size_t position() const { return position_; }
  std::size_t size() const { return all_.size(); }
  std::size_t remaining() const { return all_.size() - position_; }
  bool atEnd() const { return remaining() == 0; }
  ByteOrder order() const { return order_; }
  void setOrder(ByteOrder order) { order_ = order; }

 private:
  std::span<const std::byte> all_;
  std::size_t position_ = 0;
  ByteOrder order_;
};

/// Appends values to a growing block of bytes; the counterpart of `ByteReader`.
class ByteWriter {
 public:
  explicit ByteWriter(ByteOrder order = ByteOrder::little) : order_(order) {}

  void u8(std::uint8_t v) { value(v); }
  void u16(std::uint16_t v) { value(v); }
  void u32(std::uint32_t v) { value(v); }
  void u64(std::uint64_t v) { value(v); }
  void i16(std::int16_t v) { value(v); }
  void i32(std::int32_t v) { value(v); }
  void f32(float v) { value(v); }
  void f64(double v) { value(v); }

  template <Arithmetic Value>
  void value(Value v) {
    v = inByteOrder(v, order_);
    bytes(std::as_bytes(std::span(&v, 1)));
  }

  template <PlainRecord Record>
  void record(const Record& record) {
    bytes(std::as_bytes(std::span(&record, 1)));
  }

  void bytes(std::span<const std::byte> more) { written_.insert(written_.end(), more.begin(), more.end()); }
  void characters(std::string_view text) { bytes(std::as_bytes(std::span(text))); }
  void zeros(std::size_t count) { written_.resize(written_.size() + count); }

  /// Overwrites a value that was written before, such as a length that is known only now.
  template <Arithmetic Value>
  void replace(std::size_t position, Value v) {
    v = inByteOrder(v, order_);
    std::memcpy(written_.data() + position, &v, sizeof v);
  }

  std::size_t size() const { return written_.size(); }
  const std::vector<std::byte>& written() const { return written_; }
  std::vector<std::byte> take() { return std::move(written_); }

 private:
  std::vector<std::byte> written_;
  ByteOrder order_;
};
