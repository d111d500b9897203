#pragma once

#include "imagefiles/output/write_order.h"

/// Grey, RGB or CMYK rows of 8 bits; grey or RGB rows of 16 bits become a file of 12.
void writeJpeg(const WriteOrder& order);
