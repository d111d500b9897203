#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "imaging/image_view.h"

struct ChannelStatistics {
  std::array<std::uint16_t, 3> means{};  ///< 0 when no pixel was counted
  std::uint64_t counted = 0;             ///< pixels behind the means
};

struct ChannelStatisticsOptions {
  /// One table for each channel that maps samples before they are tested; empty ones leave them as they are.
  std::array<std::span<const std::uint16_t>, 3> tables{};
  /// Pixels above three quarters of it are left out; 0 leaves out only full white.
  std::uint16_t maximum = 0;
  /// Counts only pixels of about this colour; a component of 0 counts all.
  std::array<std::uint16_t, 3> reference{};
};

/// Mean colour of rows with three or more channels, of which the first three count.
ChannelStatistics channelStatistics16(ImageView<const std::uint16_t> rows, SampleLayout layout,
                                      const ChannelStatisticsOptions& options);
