#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "imaging/row_source.h"

/// All that stands before the codestream of a grey or RGB picture, which then runs to the end of the file.
/// With a profile it is a JPX file that JP2 readers take too.
std::vector<std::byte> buildJp2Header(const RowFormat& format, std::span<const std::byte> profile);
