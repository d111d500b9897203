#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "imagefiles/tags/exif_fields.h"
#include "platform/byte_reader.h"

/// Bytes at a position counted from the TIFF header. Throws `DataError` when they aren't there.
using ReadFileBytes = std::function<std::vector<std::byte>(std::uint32_t position, std::size_t count)>;

/// Fills the fields of directory 50341 from a block that begins with "PrintIM". Old blocks keep longer values
/// elsewhere in the file. What is damaged stays empty.
void readPrintImFields(std::span<ExifField> fields, std::span<const std::byte> block, ByteOrder order,
                       const ReadFileBytes& readFromFile);
