#pragma once

#include <QImage>
#include <memory>
#include <mutex>
#include <vector>

#include "colormanagement/transforms/color_transform.h"
#include "imaging/bitmap.h"
#include "print/job/print_job.h"

/// Shows on the screen what the printer will make of colours: they pass its profile and back, and then go to
/// the monitor. Any number of threads may use it.
class PaperColors {
 public:
  /// The monitor counts as sRGB when its profile is invalid.
  PaperColors(PrintColors colors, const CblIcmProfile& monitor);

  const PrintColors& printColors() const { return colors_; }
  QImage toScreen(const Bitmap& pixels, const CblIcmProfile& source) const;
  QColor toScreen(PageColor color) const;

 private:
  struct Way;
  std::shared_ptr<const Way> wayFrom(const CblIcmProfile& source) const;

  PrintColors colors_;
  CblIcmProfile monitor_;
  mutable std::mutex mutex_;
  mutable std::vector<std::shared_ptr<Way>> ways_;
};
