#pragma once

#include <cstdint>
#include <optional>

#include "colormanagement/color_settings.h"
#include "colormanagement/color_table.h"
#include "colormanagement/transforms/color_transform.h"
#include "colormanagement/working_space.h"

/// Channels of the output: a bit for each of red, green, blue or of cyan, magenta, yellow, black.
constexpr unsigned allOutputChannels = 0xF;

/// The ways from the working space to a device that is to be imitated, and back.
struct ProofingTransforms {
  ColorTransform toDevice, back;
};

/// The soft proof: takes colours of the working space to those that the output will show. Channels that
/// aren't `shown` are left out, and one alone is grey. It gives nothing when the output keeps the colours.
/// Throws `WorkFailed` or `DataError` when the output can't be made.
std::optional<ColorTable<std::uint8_t>> buildOutputPreviewTable(const ColorSettings& colors,
                                                                const WorkingSpace& space, unsigned shown);
/// The same for a proofing device, which goes before the output.
ColorTable<std::uint8_t> buildOutputPreviewTable(const ProofingTransforms& proofing, unsigned shown);
