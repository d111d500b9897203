/*
 * Turns 16-bit rows into finished rows of 16 or 8 bits. The constructor prepares one conversion
 * for each depth, and both public methods hand theirs to the same template, which works on the
 * rows in parallel. Without a conversion the samples only change their depth.
 */
#include "pipeline/scan_line_processor.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "colormanagement/pixel_rows.h"
#include "imaging/parallel_rows.h"

namespace {

template <class Sample>
void processRows(const std::optional<ColorConversion>& conversion, SourceView<std::uint16_t> source,
                 ImageView<Sample> destination) {
  assert(source.rows == destination.rows && source.width == destination.width &&
         source.channels == destination.channels);
  parallelRows(source.rows, [&](int y) {
    const auto row = source.row(y);
    if (!conversion) {
      std::ranges::transform(row, destination.row(y).begin(), toDepth<Sample>);
      return;
    }
    // The colour conversion works in place, so it needs a copy of the read-only source. The copy
    // belongs to one row, and parallel rows don't share it.
    std::vector<std::uint16_t> samples(row.begin(), row.end());
    const ImageView converted(samples.data(), 1, source.width, source.channels);
    conversion->convertColorRows16(converted);
    conversion->applyToneTables<Sample>(converted, destination.band(y, 1));
  });
}

}  // namespace

CblScanLineProcessor::CblScanLineProcessor(FrameSettings frame, const ColorConversionSettings& settings) {
  // Leaves both conversions empty, so processRows8 doesn't correct such a frame either.
  if (frame.rawOutput && frame.bitDepth == 16) return;
  // The frame is the constructor's own copy; each conversion must be made while its depth is set.
  frame.bitDepth = 16;
  conversion16_.emplace(frame, settings);
  frame.bitDepth = 8;
  conversion8_.emplace(frame, settings);
}

void CblScanLineProcessor::processRows16(SourceView<std::uint16_t> source,
                                         ImageView<std::uint16_t> destination) const {
  processRows(conversion16_, source, destination);
}

void CblScanLineProcessor::processRows8(SourceView<std::uint16_t> source,
                                        ImageView<std::uint8_t> destination) const {
  processRows(conversion8_, source, destination);
}
