#pragma once

#include <optional>
#include <span>
#include <string>

#include "calibration/target_patches.h"

/// Where the bars stand: just below the target's right half.
constexpr DoubleRect barcodeStrip{0.55, 1.024, 0.4, 0.038};

/// The name of the target, such as "R151101"; nothing when its barcode can't be read.
std::optional<std::string> readIt8Barcode(const TargetPicture& picture, const Quad& target, TargetKind kind);

/// The same from the lightness along the strip, in which the bars are dark.
std::optional<std::string> decodeIt8Barcode(std::span<const double> lightness);
