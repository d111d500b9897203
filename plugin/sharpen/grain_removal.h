#pragma once

#include "sharpen/unsharp_mask.h"

/// Smooths one row where its surroundings are even; each channel by itself.
template <class Sample>
void removeGrain(const RowsAround<Sample>& rows, int width, int channels, const SharpenSettings& settings,
                 Sample* out);
