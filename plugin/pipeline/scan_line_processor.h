#pragma once

#include <cstdint>
#include <optional>

#include "colormanagement/color_conversion.h"
#include "imaging/image_view.h"
#include "settings/frame_settings.h"

/// Gives uncorrected 16-bit rows the colours and tones of a frame, in either depth: 16 or 8 bits for the
/// delivered picture, 8 bits for what is shown meanwhile. It never changes, and any number of threads may use
/// it.
///
/// Rows are line-planar, with one channel for a grey frame and three for others.
class CblScanLineProcessor {
 public:
  /// A 16-bit frame with `rawOutput` keeps its samples, whatever the settings say.
  CblScanLineProcessor(FrameSettings frame, const ColorConversionSettings& settings);

  void processRows16(SourceView<std::uint16_t> source, ImageView<std::uint16_t> destination) const;
  void processRows8(SourceView<std::uint16_t> source, ImageView<std::uint8_t> destination) const;

 private:
  std::optional<ColorConversion> conversion16_, conversion8_;  ///< nothing when the samples are kept
};
