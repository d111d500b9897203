#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "interfaces/acquire.h"
#include "launcher/picture_format.h"

/// The part of the picture that a module has put into the record. Its rows are packed, each to whole bytes.
class DeliveredBlock {
 public:
  DeliveredBlock(const AcquireRecord& record, const PictureFormat& format);

  /// Tells whether the picture has all that the block claims to be.
  bool isInside() const;
  bool hasWholeRows() const { return hasAllPlanes() && left == 0 && width == format_.width; }
  bool hasAllPlanes() const { return planes == format_.planes; }
  std::int64_t samples() const { return std::int64_t(rows) * width * planes; }
  std::size_t rowBytes() const { return std::size_t((std::int64_t(width) * planes * format_.depth + 7) / 8); }

  /// Tells whether the file has the samples in another form.
  bool needsConversion() const;
  /// A row as the file has it: pixel after pixel.
  void convertRow(int y, std::span<std::byte> pixels) const;
  std::span<const std::byte> bytes() const { return {data_, rowBytes() * std::size_t(rows)}; }

  int left, top, width, rows;
  int firstPlane, planes;

 private:
  const PictureFormat& format_;
  const std::byte* data_;
  bool isLinePlanar_;  ///< the planes of a row follow one another
};
