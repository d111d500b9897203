#pragma once

#include "imagefiles/output/write_order.h"

/// The samples as they come, line-planar, and nothing else.
void writeRaw(const WriteOrder& order);

/// A header of 96 bytes, then grey or RGB rows as blue, green, red pixels of 8 bits, each row filled up to a
/// multiple of 4 bytes. A reduced picture may follow in the same form.
void writeRawWithHeader(const WriteOrder& order);
