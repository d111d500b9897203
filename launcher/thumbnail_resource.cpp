#include "launcher/thumbnail_resource.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "imagefiles/tags/thumbnail_resource.h"
#include "imaging/image.h"

namespace {

constexpr std::int64_t mostBytes = 100'000, usualSide = 500;

/// Every how many rows and columns a pixel is taken. What counts is the size in the picture's own samples.
int chooseReduction(const PictureFormat& format) {
  for (int reduction = 1;; ++reduction) {
    const std::int64_t width = std::max(1, format.width / reduction);
    const std::int64_t height = std::max(1, format.height / reduction);
    const std::int64_t bytes = width * height * format.depth * format.planes / 8;
    if (bytes <= mostBytes && (width <= usualSide || height <= usualSide)) return reduction;
  }
}

using ThumbnailPixel = std::array<std::uint8_t, 3>;

/// Colours of 16 bits have no thumbnail of their own: it is black for RGB and white for CMYK.
ThumbnailPixel thumbnailPixel(const PictureFormat& format, std::span<const std::byte> row, int x) {
  const auto sample = [&](int plane) {
    return std::to_integer<std::uint8_t>(row[x * format.planes + plane]);
  };
  const auto grey = [](int value) {
    return ThumbnailPixel{std::uint8_t(value), std::uint8_t(value), std::uint8_t(value)};
  };
  if (format.planes == 1) {
    if (format.depth == 8) return grey(sample(0));
    if (format.depth == 16) return grey(std::to_integer<int>(row[2 * x + 1]));
    const bool isBlack = std::to_integer<int>(row[x / 8]) >> (7 - x % 8) & 1;
    return grey(isBlack ? 0 : 255);
  }
  if (format.planes == 3 && format.depth == 8) return {sample(0), sample(1), sample(2)};
  if (format.planes == 4 && format.depth == 8)
    return {std::uint8_t(~sample(0)), std::uint8_t(~sample(1)), std::uint8_t(~sample(2))};
  return grey(format.planes == 4 ? 255 : 0);
}

}  // namespace

std::vector<std::byte> makeThumbnailResource(
    const PictureFormat& format, const std::function<void(int y, std::span<std::byte> row)>& readRow) {
  const int reduction = chooseReduction(format);
  const int width = std::max(1, format.width / reduction), height = std::max(1, format.height / reduction);

  Image<std::uint8_t> thumbnail(height, width, 3);
  std::vector<std::byte> row(std::size_t(format.rowBytes()));
  for (int y = 0; y < height; ++y) {
    readRow(y * reduction, row);
    for (int x = 0; x < width; ++x)
      std::ranges::copy(thumbnailPixel(format, row, x * reduction), thumbnail.view().pixel(x, y).begin());
  }
  return makeThumbnailResource(thumbnail.view());
}
