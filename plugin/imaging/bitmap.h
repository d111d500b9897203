#pragma once

#include <cstdint>
#include <vector>

#include "imaging/geometry/frame_outline.h"
#include "imaging/image_view.h"
#include "platform/geometry.h"

struct RgbColor {
  std::uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const RgbColor&) const = default;
};

/// A picture for the screen, top row first. A pixel has 8 bits (one value), 24 bits (red, green, blue) or 32
/// bits (red, green, blue, alpha). Rows begin at multiples of four bytes.
class Bitmap {
 public:
  Bitmap() = default;

  /// Black and opaque. Stays empty when the depth is another one, a side isn't positive or memory doesn't
  /// suffice.
  Bitmap(int width, int height, int bitsPerPixel);

  bool isEmpty() const { return bytes_.empty(); }
  int width() const { return width_; }
  int height() const { return height_; }
  int bitsPerPixel() const { return bytesPerPixel_ * 8; }
  int bytesPerPixel() const { return bytesPerPixel_; }
  std::ptrdiff_t rowBytes() const { return rowBytes_; }
  Rect bounds() const { return {0, 0, width_, height_}; }
  bool hasColor() const { return bytesPerPixel_ >= 3; }

  std::uint8_t* data() { return bytes_.data(); }
  const std::uint8_t* data() const { return bytes_.data(); }
  std::span<std::uint8_t> row(int y) { return view().row(y); }
  std::span<const std::uint8_t> row(int y) const { return view().row(y); }
  std::uint8_t* pixel(int x, int y) { return view().pixel(x, y).data(); }
  const std::uint8_t* pixel(int x, int y) const { return view().pixel(x, y).data(); }
  RgbColor color(int x, int y) const;

  ImageView<std::uint8_t> view() { return {data(), height_, width_, bytesPerPixel_, rowBytes_}; }
  ImageView<const std::uint8_t> view() const { return {data(), height_, width_, bytesPerPixel_, rowBytes_}; }
  /// The part within `rect`; without rows when that lies outside.
  ImageView<std::uint8_t> view(const Rect& rect);

  bool operator==(const Bitmap&) const = default;

 private:
  int width_ = 0, height_ = 0, bytesPerPixel_ = 0;
  std::ptrdiff_t rowBytes_ = 0;
  std::vector<std::uint8_t> bytes_;
};

// Rectangles are clipped to the bitmap on all sides. Fills leave bitmaps of 8 bits as they are.

void fillDib(Bitmap& bitmap, RgbColor color);
void fillBitmapRect(Bitmap& bitmap, const Rect& rect, RgbColor color);

/// Scales a part of one bitmap onto a part of another of the same depth: averages when it shrinks, and
/// interpolates when it enlarges.
void stretchDibIntoDib(const Bitmap& source, const Rect& sourceRect, Bitmap& destination,
                       const Rect& destinationRect);

/// The same picture with 24 or 32 bits; grey when the source has 8.
Bitmap convertBitmapDepth(const Bitmap& source, int bitsPerPixel);
