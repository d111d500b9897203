#pragma once

#include <memory>
#include <optional>
#include <span>

#include "colormanagement/transforms/color_transform.h"
#include "imaging/bitmap.h"
#include "imaging/geometry/frame_outline.h"
#include "imaging/geometry/preview_geometry.h"
#include "pipeline/preview/preview_view.h"
#include "settings/frame_settings.h"
#include "tonal/frame_place.h"

// The way of the corrected preview to the screen. Bitmaps and rows have 32 bits and aren't turned yet.

class BitmapPool;
class SoftProof;

/// Converts from the working space to the monitor. It never changes, and any number of threads may use it.
class MonitorColors {
 public:
  /// Leaves the colours as they are when a profile is missing or can't be used; the error log says why.
  MonitorColors(const CblIcmProfile& working, const CblIcmProfile& monitor);

  bool serves(const CblIcmProfile& working, const CblIcmProfile& monitor) const {
    return working.isSameAs(working_) && monitor.isSameAs(monitor_);
  }
  void convertRow(std::span<std::uint8_t> pixels) const;

 private:
  CblIcmProfile working_, monitor_;
  std::optional<ColorTransform> transform_;
};

struct DisplaySettings {
  const PreviewView& view;
  const MonitorColors& monitor;
  std::span<const FramePlace> frames;
  const SoftProof* softProof = nullptr;
};

/// `screen` has the size of `corrected`, and may be the same bitmap.
void displayPreview(const Bitmap& corrected, const DisplaySettings& settings, Bitmap& screen);

/// Gives the bitmap as the user sees it: mirrored and turned.
std::shared_ptr<const Bitmap> orientedBitmap(std::shared_ptr<const Bitmap> bitmap,
                                             const OrientationEntry& steps, BitmapPool& pool);
