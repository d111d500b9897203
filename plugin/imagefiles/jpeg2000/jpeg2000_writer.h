#pragma once

#include <cstdint>

#include "imagefiles/output/write_order.h"

/// Grey or RGB rows of 8 or 16 bits, in tiles.
void writeJpeg2000(const WriteOrder& order);

/// The size that the options allow a file of this picture; 0 for any.
std::int64_t jpeg2000SizeLimit(const RowFormat& format, const JPEG2000Options& options);
