#pragma once

#include <QImage>
#include <memory>

#include "colormanagement/profiles/color_profile.h"
#include "thumbnails/thumbnail_service.h"

class MonitorColors;

/// Brings pixels to the screen. It never changes, so workers may take a copy.
class ScreenColors {
 public:
  /// Without a valid monitor profile the colours stay as they are. Without a source they are sRGB.
  explicit ScreenColors(const CblIcmProfile& monitor = {}, const CblIcmProfile& source = {});

  QImage toScreen(const Bitmap& bitmap) const;

 private:
  std::shared_ptr<const MonitorColors> monitor_;
};

/// Where the panes get their pictures. They keep a pointer to it, and their workers take a copy.
struct PictureSupply {
  ThumbnailService thumbnails;
  ScreenColors colors = ScreenColors();
};
