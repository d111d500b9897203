#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "imaging/image.h"
#include "imaging/row_source.h"

/// A small copy of a picture with 8 bits, pixel after pixel, that grows while the rows pass by.
class ReducedCopy {
 public:
  ReducedCopy(const RowFormat& format, int width, int height);
  /// It has the size that files keep as their thumbnail.
  static ReducedCopy forThumbnail(const RowFormat& format);

  /// Bands come in order.
  template <class Sample>
  void addRows(ImageView<Sample> band, int firstRow);

  ImageView<const std::uint8_t> pixels() const { return pixels_.view(); }
  /// Red, green, blue for a screen, whatever the picture's colours are; `profile` is the picture's, if any.
  Image<std::uint8_t> toRgb(std::span<const std::byte> profile) const;

 private:
  RowFormat format_;
  Image<std::uint8_t> pixels_;
  int nextRow_ = 0;
};
