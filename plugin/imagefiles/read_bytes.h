#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/data_error.h"
#include "platform/files/stream.h"

/// Exactly `count` bytes from a position in the stream. Throws `DataError` when they aren't there, and takes
/// no memory before it knows that they are.
inline std::vector<std::byte> readBytesAt(CblFileStream& stream, std::int64_t position, std::uint64_t count) {
  const std::int64_t size = stream.size();
  if (position < 0 || position > size || count > std::uint64_t(size - position)) {
    throw DataError("data lie outside the file");
  }
  std::vector<std::byte> bytes(count);
  stream.seek(position, SeekFrom::start);
  if (stream.read(bytes.data(), count) != count) throw DataError("the file cannot be read");
  return bytes;
}

/// The position behind the first place, from `position` on, where the stream has these bytes.
inline std::optional<std::int64_t> findBytes(CblFileStream& stream, std::int64_t position,
                                             std::string_view wanted) {
  constexpr std::size_t portion = 1 << 16;
  const std::size_t kept = wanted.size() - 1;
  std::string bytes(kept + portion, '\0');
  stream.seek(position, SeekFrom::start);
  for (std::size_t before = 0; const std::size_t count = stream.read(bytes.data() + before, portion);) {
    const std::string_view read(bytes.data(), before + count);
    if (const std::size_t place = read.find(wanted); place != std::string_view::npos)
      return position + std::int64_t(place + wanted.size());
    before = std::min(kept, read.size());
    position += std::int64_t(read.size() - before);
    bytes.replace(0, before, read.substr(read.size() - before));
  }
  return std::nullopt;
}
