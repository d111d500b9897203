#pragma once

#include <span>

#include "autodetect/finder/side_probes.h"

/// Old paper yellows towards its edges. This gives such places the colour that the rest of their page has, so
/// that a page counts as one ground. `papers` are the colours of pages. Tells whether anything has changed.
bool bleachYellowedPaper(Bitmap& scan, std::span<const ProbedColor> papers);
