#pragma once

#include "pipeline/run_order.h"
#include "print/job/print_document.h"

struct SinglePrintOptions {
  bool fitsToPage = false, centersOnPage = false;
};

/// The page of a picture with these pixels. What doesn't fit the printable area is cut off at the right and
/// at the bottom.
Page singlePrintPage(const Paper& paper, int width, int height, double resolution,
                     SinglePrintOptions options);

/// One page with the order's frame and all its corrections. It goes to the output profile of the order's
/// preferences when that is a printer's RGB profile, and else to sRGB.
PrintDocument singlePrintOf(RunOrder order, const Paper& paper, SinglePrintOptions options);
