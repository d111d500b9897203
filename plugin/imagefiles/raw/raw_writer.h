#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "imaging/row_source.h"
#include "platform/outcome.h"
#include "platform/progress.h"
#include "settings/frame_settings.h"

/// The samples as they come, line-planar, and nothing else.
Outcome writeRawFile(RowSource& rows, const std::string& path, Progress& progress);

/// What the form with a header holds beside the picture.
struct RawFileDetails {
  const FrameSettings& frame;
  std::array<double, 5> developmentValues = {};  ///< of a camera RAW file
  /// A picture with more pixels than the threshold is followed by a reduced one of about the budget.
  std::int64_t reducedThreshold = 10'000'000, reducedBudget = 1'500'000;
};

/// A header of 96 bytes, then grey or RGB rows as blue, green, red pixels of 8 bits, each row filled up to a
/// multiple of 4 bytes.
Outcome writeRawFileWithHeader(RowSource& rows, const RawFileDetails& details, const std::string& path,
                               Progress& progress);
