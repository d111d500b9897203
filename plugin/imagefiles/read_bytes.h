#pragma once

#include <cstddef>
#include <cstdint>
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
