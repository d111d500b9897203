#pragma once

#include "imagefiles/output/write_order.h"

/// Tells whether the library that makes PDF files stands in the plug-in's folder.
bool isPdfExportAvailable();

/// A document of one page, with grey or RGB rows of 8 bits.
void writePdf(const WriteOrder& order);
