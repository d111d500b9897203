#pragma once

#include <array>
#include <string>

#include "imagefiles/output/write_order.h"

/// Grey, RGB, L*a*b* or CMYK rows of 8 bits as one composite picture.
void writeEpsf(const WriteOrder& order);
/// CMYK rows of 8 bits as a master and four plates, in one file or in five.
void writeDcs(const WriteOrder& order);

/// Tells where the plates of a master go when each has a file: "BildC.eps" to "BildK.eps".
std::array<std::string, 4> dcsPlatePaths(const std::string& masterPath);
