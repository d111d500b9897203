#pragma once

#include <cstdint>
#include <optional>

#include "cameraraw/raw_picture.h"
#include "imaging/bitmap.h"

// All take line-planar rows of a camera's own colours, as the decoded file has them.

/// A guess at the light of a whole picture, by its mean and then by what is nearly grey in that light. It
/// gives nothing when all of it is black or near the white level.
std::optional<BalanceGains> estimateBalance(ImageView<const std::uint16_t> picture, double whiteLevel);

/// What makes the mean of these pixels grey. Clipped ones don't count; nothing when none remain.
std::optional<BalanceGains> balanceOfGrey(ImageView<const std::uint16_t> place, double whiteLevel);

/// Gives the look of a picture that is first opened: as shot, or measured when the file doesn't say.
RawDevelopmentSettings firstDevelopment(const RawCameraRecord& camera,
                                        ImageView<const std::uint16_t> picture);

/// That look in 24 bits of sRGB, for thumbnails and the light table.
Bitmap developRawPreview(const RawCameraRecord& camera, ImageView<const std::uint16_t> picture);
