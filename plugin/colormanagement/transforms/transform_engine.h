#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "colormanagement/transforms/color_transform.h"

/// Converts pixels whose channels lie apart. One engine serves any number of threads.
class TransformEngine {
 public:
  static constexpr std::size_t longestRun = 256;  ///< pixels converted at a time
  /// The same pixels of each channel; unused channels are null.
  using Source = std::array<const std::uint16_t*, 4>;
  using Destination = std::array<std::uint16_t*, 4>;

  TransformEngine(int sources, int destinations)
      : sourceChannels(sources), destinationChannels(destinations) {}
  virtual ~TransformEngine() = default;

  /// Converts at most `longestRun` pixels; source and destination may be the same.
  virtual void convert(const Source& source, const Destination& destination, std::size_t count) const = 0;

  const int sourceChannels, destinationChannels;
};

/// The fastest engine that is exact for these profiles. Throws `DataError` when there is none.
std::unique_ptr<const TransformEngine> makeTransformEngine(const CblIcmProfile& source,
                                                           const CblIcmProfile& destination,
                                                           RenderingIntent intent);
