/*
 * Supplies the benchmarks with a repeatable test scan, tagged with a wide gamut profile, and with
 * a set of corrections for a frame.
 */
#pragma once

#include <cmath>
#include <cstdlib>

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "settings/frame_settings.h"

/// 6000 x 4000 x 3 x 16 bits of soft colours with some noise in them, like a scan.
inline void writeScanPicture(const std::string& path) {
  constexpr int fileWidth = 6000, fileHeight = 4000;
  const Rows rows = makeRows({fileWidth, fileHeight, PixelColor::rgb, 16}, [](auto band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) {
      // The seed is the row's number in the picture, so the noise doesn't depend on how the rows
      // are split into bands.
      std::uint32_t noise = std::uint32_t(firstRow + y);
      for (int i = 0; i < 3 * fileWidth; ++i) {
        noise = noise * 1664525 + 1013904223;
        // The wave stays within 1000 to 61000 and the noise adds at most 2047, so 16 bits don't
        // overflow.
        band.row(y)[i] = 31000 + int(30000 * std::sin(i / 700.0 + (firstRow + y) / 500.0)) + (noise >> 21);
      }
    }
  });
  Progress progress;
  OutputMetadata metadata;
  metadata.profile = standardProfile(StandardProfile::wideGamut).readWholeProfile();
  if (!runImageWriter(EblSaveType::tiff, *rows, metadata, {}, path, progress).isDone()) std::abort();
}

/// Curves and a selective correction.
inline void addUsualCorrections(FrameSettings& frame) {
  for (ChannelCurveBlock& block : frame.toneBlocks) block.contrast = 20;
  ColorLayer& layer = frame.colorLayers.layers[0];
  layer.enabled = 1;
  layer.kind = SelectiveKind::sixSectors;
  layer.sixSectorValues.fill(10);
}
