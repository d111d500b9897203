#pragma once

#include <QSize>
#include <functional>
#include <memory>
#include <optional>

#include "cameraraw/raw_picture.h"
#include "imaging/bitmap.h"
#include "imaging/geometry/preview_geometry.h"
#include "workbench/workbench.h"

/// The whole picture with its corrections, turned and in the monitor's colours.
struct Overview {
  std::shared_ptr<const Bitmap> screen;
  PreviewGeometry geometry;
};

/// What the image-settings window needs of later modules. Areas and points are inches of the picture.
struct ImageSettingsLinks {
  using Development = std::optional<RawDevelopmentSettings>;

  /// That of another picture is empty.
  std::function<const RawPicture&()> raw;
  std::function<void(const RawDevelopmentSettings& settings, Refresh refresh)> develop;
  // These measure; they give nothing when there is no pixel to go by.
  std::function<Development()> firstDevelopment, measuredDevelopment;
  std::function<Development(const DoubleRect& area)> developmentWithGreyAt;

  /// It holds nothing while the whole picture is shown.
  std::function<std::optional<DoubleRect>()> zoomedArea;
  std::function<void(DoublePoint centre)> moveZoomTo;
  /// The work, for any thread, that renders the picture as it is now within so many pixels.
  std::function<std::function<Overview(Progress&)>(QSize room)> overviewWork;
};
