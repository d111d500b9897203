#pragma once

#include "imagefiles/picture_print.h"
#include "imaging/geometry/orientation.h"
#include "print/layout/layout.h"
#include "print/layout/print_settings.h"

/// What the layout needs to know of a picture's file.
struct LayoutPicture {
  std::string path;
  int width = 0, height = 0;            ///< unturned, in square pixels
  double resolution = 0;                ///< pixels per inch; 0 when the file doesn't tell
  PreviewOrientation orientation = {};  ///< how the user sees it
  int fileOrientation = 0;              ///< EXIF
  std::optional<PictureMark> mark = {};

  bool isReadable() const { return width > 0 && height > 0; }
  double aspect() const { return 1.0 * width / height; }
  double ownResolution() const { return resolution > 0 ? resolution : 72; }
  bool operator==(const LayoutPicture&) const = default;
};

/// A new element that stands upright and has the size of the preset. It has no place yet.
LayoutElement setUpImageElement(const LayoutPicture& picture, const PrintDialogSettings& settings);

/// The pixels that the frame shows, across and down the page.
Point visiblePixelSize(const LayoutElement& element, const LayoutPicture& picture);
/// Pixels per inch on the paper.
double effectiveResolution(const LayoutElement& element, const LayoutPicture& picture);

/// The frame is scaled about its centre. With `crops` it stays, and the picture is scaled behind it, but no
/// smaller than covers it. A resolution is at least 10.
LayoutElement resolutionToFrame(LayoutElement element, const LayoutPicture& picture, double resolution,
                                bool crops);

/// The width or height that the user sees gets a typed length, and the top left corner stays. The other side
/// follows, except in cells and in crop mode.
LayoutElement applySizeField(LayoutElement element, bool isWidth, double length);

/// The slider gives most of its way to the resolutions that are usual in print.
constexpr int resolutionSliderEnd = 100;
int resolutionToSliderPosition(double resolution);
double sliderPositionToResolution(int position);
