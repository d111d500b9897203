#pragma once

#include <memory>

#include "imaging/scratch_picture.h"

struct AdaptiveDescreening {
  double cutoff = 0;  ///< see `DescreenSettings`
  double period = 0;  ///< of the screen, in pixels
  float adaptation = 50, sensitivity = 50;
  bool keepsText = false;
};

/// Smooths with a Gaussian that narrows where there is contrast, and narrows more in text. The picture is
/// measured within this call and filtered as its rows are taken.
Rows descreenAdaptively(std::shared_ptr<const ScratchPicture> picture, const AdaptiveDescreening& settings,
                        Progress& progress);
